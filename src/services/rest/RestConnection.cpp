/*
 * Holds each service call until there is a bearer token, sends it, and turns the result of the
 * transfer into the success or failure of the call. Run is the gate of the waiting queue: it does
 * nothing while the hosts are not ready or an authorization is under way; otherwise it fails the
 * queue, registers, logs in or sends. An authorization goes past the queue straight to Send, and
 * its end either stores the token and sends the queue or fails the queue. Answers are parsed in
 * the Prepare step of the transfer, before the main thread runs the callbacks.
 */
#include "services/rest/RestConnection.h"

#include <utility>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "helpers/values/Constants.h"
#include "services/rest/RecordForms.h"
#include "shell/ports/IHostResolver.h"
#include "shell/ports/IUserData.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;

namespace {

constexpr const char* API_VERSION = "1.0";

struct Outcome {  // made on the thread of the transfers
  RESTApiRequest::Answer Answer;
  ErrorViewModel Error;
  std::string Fault;  // why the answer has no sense
};

bool HasWorked(int status) { return status == 200 || status == 204; }

void ReadAnswer(const RESTApiRequest& request, const Engine::HttpResult& result, Outcome& outcome) {
  try {
    // A reader that throws leaves Answer empty and its message in Fault, so Send does not take
    // this 200 or 204 for a success.
    if (HasWorked(result.Status)) outcome.Answer = request.Read(result.Status, result.Text());
    // If this body cannot be parsed, Error keeps its defaults and the call still fails with 400.
    if (result.Status == 400 && !result.Text().empty()) outcome.Error = Json::Parse<ErrorViewModel>(result.Text());
  } catch (const std::exception& fault) {
    outcome.Fault = fault.what();
  }
}

template <class Model>
std::string WithClient(Model& model) {
  model.ClientId = RestConnection::CLIENT_ID;
  model.ProtocolVersion = Constants::ProtocolVersion;
  return Json::Print(model);
}

}  // namespace

RestConnection::RestConnection(IHostResolver& hosts, IUserData& user) : _hosts(hosts), _user(user) {
  // Calls made before the hosts are ready wait in the queue until this signal starts Run.
  _subscriptions.Add<&RestConnection::Run>(_hosts.Ready, this);
}

RestRequest RestConnection::Start(std::string method, std::string path, std::string body, RESTApiRequest::Reader read,
                                  RestFailure failed) {
  auto request = std::make_shared<RESTApiRequest>(std::move(method), std::move(path), std::move(body), std::move(read),
                                                  std::move(failed));
  ProcessRequest(request);
  return request;
}

void RestConnection::ProcessRequest(const RESTApiRequestPtr& request) {
  // Even with a token at hand a call passes through the queue, so it cannot overtake calls that
  // already wait.
  _authorizationQueue.push_back(request);
  Run();
}

void RestConnection::Run() {
  if (!_hosts.IsReady() || _authorizationRequest || _authorizationQueue.empty()) return;
  if (_hosts.IP().empty()) {  // there is no service
    // Failures are posted, not raised here, so that Start has handed the request to its caller
    // before the callback runs.
    for (const RESTApiRequestPtr& request : std::exchange(_authorizationQueue, {}))
      Engine::Application::Current().Frames().Post([request] { request->Fail(IRestApiClient::HttpErrorCode); });
  } else if (!_user.PlayerRegistered()) {
    Register();
  } else if (_bearerToken.empty()) {
    Login();
  } else {
    for (const RESTApiRequestPtr& request : std::exchange(_authorizationQueue, {})) Send(request);
  }
}

void RestConnection::Send(const RESTApiRequestPtr& request) {
  // A request can be cancelled while it waits in the queue.
  if (request->IsDone() || request->IsAborted()) return;
  // Built at each sending, not when the call is made, because the server in use can change while a
  // request waits.
  request->Uri = BuildEndpointUri(request->Path);
  // IsSentAgain later compares this token with the current one to see whether a 401 concerns an
  // outdated login.
  request->UpdateToken(_bearerToken);
  const auto outcome = std::make_shared<Outcome>();
  Engine::HttpRequest call{.Method = request->Method, .Url = request->Uri, .Body = request->Body};
  call.Head = {
      {"Authorization", "Bearer " + _bearerToken}, {"api-version", API_VERSION}, {"Content-Type", "application/json"}};
  call.TimeoutSeconds = request->TimeoutSeconds = TimeoutSeconds;
  call.Prepare = [request, outcome](const Engine::HttpResult& result) { ReadAnswer(*request, result, *outcome); };
  auto told = [this, life = _life.Ref(), request, outcome](const Engine::HttpResult& result) {
    using End = Engine::HttpResult::End;
    // This object may be gone by now, so nothing of it may be touched before this check; the
    // callbacks that hold a bare pointer to it, as in Authorize, rely on it too.
    if (life.IsOver()) return;
    if (result.Outcome == End::Aborted) return request->Fail(IRestApiClient::AbortedErrorCode);
    const bool isAnswer = result.Outcome == End::Answered;
    if (isAnswer && outcome->Answer) return request->Complete(outcome->Answer);
    // A refusal by the service, such as 404, keeps its own status. No answer at all, or a 200
    // whose body cannot be read, falls through to the end: it is reported to the hosts and fails
    // with HttpErrorCode.
    if (isAnswer && !HasWorked(result.Status)) {
      if (!outcome->Fault.empty())
        Core::DebugQel::LogError("BadRequest have unexpected Data type\n" + outcome->Fault, LogCategory::RESTApi);
      if (result.Status != 401 || !IsSentAgain(request)) request->Fail(result.Status, outcome->Error);
      return;
    }
    Core::DebugQel::LogError(
        request->Method + " error=> Uri=" + request->Uri + ", Error=" + (isAnswer ? outcome->Fault : result.Error),
        LogCategory::RESTApi);
    _hosts.OnNetworkError(request->Uri);
    request->Fail(IRestApiClient::HttpErrorCode);
  };
  request->SetCall(Engine::Http::Send(std::move(call), std::move(told)));
}

std::string RestConnection::BuildEndpointUri(const std::string& path) const { return _hosts.IP() + "/api" + path; }

// Sends a request again after a new login, once. Other requests with the same outdated token use the new one without
// another login.
bool RestConnection::IsSentAgain(const RESTApiRequestPtr& request) {
  // A 401 for the login itself is final; waiting here for another login would never end.
  if (request == _authorizationRequest) return false;
  // Example: A and B are sent with token T1. The 401 of A clears T1 and a login brings T2. When
  // the 401 of B arrives, T1 differs from T2, so T2 stays and Run sends B at once.
  if (request->Token == _bearerToken) _bearerToken.clear();
  if (std::exchange(request->HasLoggedIn, true)) return false;
  _authorizationQueue.push_back(request);
  Run();
  return true;
}

// --- Accounts

void RestConnection::Login() {
  LoginEditModel model;
  model.Login = _user.PlayerPublicKey();
  model.Password = _user.PlayerPrivateKey();
  Authorize("/Login/Token", WithClient(model), &RestConnection::OnLoggedIn,
            [this](int64_t status, const ErrorViewModel& error) { OnLoginFailed(status, error); });
}

void RestConnection::Register() {
  RegisterEditModel model;
  model.Clone = Constants::CLONE;
  model.Provider = Constants::PROVIDER;
  Authorize("/Login/Register", WithClient(model), &RestConnection::OnRegistered,
            [this](int64_t status, const ErrorViewModel& error) { OnRegistrationFailed(status, error); });
}

template <class Answer>
void RestConnection::Authorize(std::string path, std::string body, void (RestConnection::*done)(const Answer&),
                               RestFailure failed) {
  // Parses during Prepare and returns the step that later calls the handler on the main thread. An
  // empty token throws, which ends as HttpErrorCode; a handler thus never stores an empty token,
  // which Run would take for a missing login.
  auto read = [this, done](int64_t, std::string_view text) {
    const auto account = std::make_shared<Answer>(Json::Parse<Answer>(text));
    if (account->Token.empty()) throw std::runtime_error("There is no token");
    return [this, done, account] { (this->*done)(*account); };
  };
  // Set before Send: while it is there, Run holds back all other calls, and IsSentAgain knows the
  // login by it.
  _authorizationRequest =
      std::make_shared<RESTApiRequest>("POST", std::move(path), std::move(body), std::move(read), std::move(failed));
  Send(_authorizationRequest);
}

void RestConnection::OnRegistered(const RegisterViewModel& account) {
  // Without both keys the player could not log in later, so nothing is stored and the registration
  // counts as failed.
  if (account.Login.empty() || account.Password.empty()) return OnRegistrationFailed(IRestApiClient::HttpErrorCode, {});
  _user.SetPlayerKeys(account.Login, account.Password);
  if (!account.UserName.empty()) _user.SetNickName(account.UserName);
  _user.Role = account.Role;
  Core::DebugQel::Log("Successfully registered", LogCategory::RESTApi);
  // The authorization still counts as under way here, so calls started by a listener join the end
  // of the queue and go out with it. The registration brings its own token; no login follows.
  Account.Registered.Raise(account);
  ProcessAuthorizationQueue(account.Token);
}

void RestConnection::OnLoggedIn(const LoginViewModel& account) {
  _user.Role = account.Role;
  Core::DebugQel::Log("Successfully logged in", LogCategory::RESTApi);
  Account.LoggedIn.Raise(account.Role);
  ProcessAuthorizationQueue(account.Token);
}

void RestConnection::OnRegistrationFailed(int64_t status, const ErrorViewModel& error) {
  Core::DebugQel::LogError("Failed to register", LogCategory::RESTApi);
  // Calls that a listener starts now still join the queue and fail with it.
  Account.RegistrationFailed.Raise();
  _authorizationRequest = nullptr;
  ProcessFailAuthorizationQueue(status, error);
}

void RestConnection::OnLoginFailed(int64_t status, const ErrorViewModel& error) {
  Core::DebugQel::LogError("Failed to login", LogCategory::RESTApi);
  Account.LoginFailed.Raise();
  _authorizationRequest = nullptr;
  if (status == 400) return Register();  // the service does not know this account
  ProcessFailAuthorizationQueue(status, error);
}

void RestConnection::ProcessAuthorizationQueue(const std::string& token) {
  _authorizationRequest = nullptr;
  _bearerToken = token;
  for (const RESTApiRequestPtr& request : std::exchange(_authorizationQueue, {})) {
    // These calls go out with a fresh token, so a 401 for one of them is a failure and does not
    // lead to another login.
    request->HasLoggedIn = true;
    Send(request);
  }
}

void RestConnection::ProcessFailAuthorizationQueue(int64_t status, const ErrorViewModel& error) {
  // The queue is emptied first: a callback may start a new call, which then belongs to a new
  // authorization and not to this loop.
  for (const RESTApiRequestPtr& request : std::exchange(_authorizationQueue, {}))
    if (!request->IsAborted()) request->Fail(status, error);
}

}  // namespace Qel::Quarvo
