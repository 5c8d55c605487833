// How calls reach the online service. It makes an account when the player has none, logs in when the service asks for
// it, and lets the other calls wait meanwhile. Main thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "services/rest/RESTApiRequest.h"

namespace Qel::Quarvo {

class IHostResolver;
class IUserData;

class RestConnection {
 public:
  static constexpr const char* CLIENT_ID = "vantor.user";

  RestConnection(IHostResolver& hosts, IUserData& user);

  // Requests are sent in the order of the calls; see IRestApiClient. Without a service they fail in the next frame.
  RestRequest Start(std::string method, std::string path, std::string body, RESTApiRequest::Reader read,
                    RestFailure failed);
  void ProcessRequest(const RESTApiRequestPtr& request);

  AccountEvents Account;
  void SetToken(const std::string& token) { _bearerToken = token; }
  float TimeoutSeconds = 15;

 private:
  void Run();  // sends waiting requests, or logs in first
  void Send(const RESTApiRequestPtr& request);
  std::string BuildEndpointUri(const std::string& path) const;  // at the server in use now
  bool IsSentAgain(const RESTApiRequestPtr& request);

  void Login();
  void Register();
  template <class Answer>
  void Authorize(std::string path, std::string body, void (RestConnection::*done)(const Answer&), RestFailure failed);
  void OnRegistered(const RegisterViewModel& account);
  void OnLoggedIn(const LoginViewModel& account);
  void OnRegistrationFailed(int64_t status, const ErrorViewModel& error);
  void OnLoginFailed(int64_t status, const ErrorViewModel& error);
  void ProcessAuthorizationQueue(const std::string& token);
  void ProcessFailAuthorizationQueue(int64_t status, const ErrorViewModel& error);

  IHostResolver& _hosts;
  IUserData& _user;
  std::string _bearerToken;                 // never written to a log
  RESTApiRequestPtr _authorizationRequest;  // the login; callers never get it, so they cannot cancel it
  std::vector<RESTApiRequestPtr> _authorizationQueue;
  Core::Subscriptions _subscriptions;
  Engine::Life _life;  // answers that come after the end are dropped
};

}  // namespace Qel::Quarvo
