// Objects that are told things by any thread and handle them one after the other, wherever their context runs them.
//
//   class Scribe : public BaseQuarvoActor<Line>, IActorMessageHandler<Line> {
//    public:
//     Scribe() : BaseQuarvoActor(Priority::Low) { RegisterHandler(*this); }
//
// An actor must outlive the messages that are on their way to it.
#pragma once

#include <atomic>
#include <concepts>
#include <memory>
#include <mutex>
#include <utility>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "kitlo/ThreadSafeQueue.h"

namespace Qel::Core {

// A message whose IsPoisonPill is set stops the actor; what comes after it is dropped.
template <class T>
concept IActorMessage = std::default_initializable<T> && requires(const T& message) {
  { message.IsPoisonPill } -> std::convertible_to<bool>;
};

template <class T>
class IActorMessageHandler {
 public:
  virtual ~IActorMessageHandler() = default;
  virtual void HandleMessage(T& message) = 0;
};

// A message on its way to its handler.
template <class T>
class ActorMessageTask {
 public:
  ActorMessageTask(IActorMessageHandler<T>& handler, T message) : _handler(&handler), _message(std::move(message)) {}
  void Execute() { _handler->HandleMessage(_message); }

 private:
  IActorMessageHandler<T>* _handler;
  T _message;
};

// Runs what it is given, in that order and one after the other.
template <class T>
class IActorContext {
 public:
  virtual ~IActorContext() = default;
  virtual void Push(ActorMessageTask<T> task) = 0;
};

template <IActorMessage T>
class BaseActor {
 public:
  explicit BaseActor(std::shared_ptr<IActorContext<T>> context) : _context(std::move(context)) {}
  BaseActor(const BaseActor&) = delete;

  void Tell(T message) {
    if (_state == State::Stopped) return DebugQel::Log("Dead message");
    _mailbox.Enqueue(std::move(message));
    Tick();
  }
  void Kill() {
    _state = State::Stopped;
    _mailbox.Clear();
  }

 protected:
  ~BaseActor() = default;
  void RegisterHandler(IActorMessageHandler<T>& handler) {  // messages wait until there is one
    std::lock_guard lock(_lock);
    if (_state == State::Stopped) return;
    _handler = &handler;
    _state = State::Running;
    Tick();
  }

 private:
  enum class State { Default, Running, Stopped };

  void Tick() {
    std::lock_guard lock(_lock);  // keeps the messages of each sender in order
    T message;
    while (_state == State::Running && _mailbox.TryDequeue(message)) {
      if (message.IsPoisonPill) return Kill();
      _context->Push({*_handler, std::move(message)});
    }
  }

  std::recursive_mutex _lock;  // recursive: a handler that runs at once may send to this actor again
  KitloCore::ThreadSafeQueue<T> _mailbox;
  const std::shared_ptr<IActorContext<T>> _context;
  std::atomic<State> _state = State::Default;
  IActorMessageHandler<T>* _handler = nullptr;
};

// An actor whose handler runs on a worker lane.
template <IActorMessage T>
class BaseQuarvoActor : public BaseActor<T> {
 public:
  explicit BaseQuarvoActor(Priority priority) : BaseActor<T>(std::make_shared<Lane>(priority)) {}

 private:
  struct Lane final : IActorContext<T> {
    explicit Lane(Core::Priority priority) : Priority(priority) {}
    void Push(ActorMessageTask<T> task) override {
      Schedule([task = std::move(task)]() mutable { task.Execute(); }, Priority);
    }
    const Core::Priority Priority;
  };
};

}  // namespace Qel::Core
