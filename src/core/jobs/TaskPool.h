// A fixed set of worker threads that take jobs from one place. Started, stopped and joined on the main thread.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "core/jobs/Priority.h"
#include "core/jobs/TicketGate.h"

namespace Qel::Core {

class IThreadTask;

class TaskPool {
 public:
  // runNext is called on a worker that holds a ticket of the gate. It takes a job, runs it and calls Gate().Look()
  // before it makes room for the next one. Background threads give way to all others when processors are short.
  TaskPool(int threadCount, bool isBackground, std::function<void()> runNext);
  ~TaskPool() { StopAndJoin(); }

  void Start();
  void StopAndJoin();  // every worker finishes the job it is in; that job is neither completed nor disposed
  bool IsRunning() const { return _running.load(std::memory_order_acquire); }
  TicketGate& Gate() { return _gate; }

 private:
  void Loop();

  const int _threadCount;
  const bool _isBackground;
  const std::function<void()> _runNext;
  std::atomic<bool> _running = false;
  TicketGate _gate;
  std::vector<std::thread> _threads;
};

// Runs a worker job and what follows it, failures included; never throws. What goes on in the main thread is handed to
// `post`. Nothing follows once the pool has been stopped.
void RunWorkerTask(std::shared_ptr<IThreadTask> task, const TaskPool& pool,
                   const std::function<void(std::shared_ptr<IThreadTask>)>& post);

}  // namespace Qel::Core
