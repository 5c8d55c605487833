/*
 * Makes a new TCPSocket for each opening and passes its events on as those of ISocketBase, keeping
 * _isConnected in step with them. OpenConnection closes the old socket, subscribes to the new one
 * and only then connects, so no event is missed.
 */
#include "attic/network/TCPSocketBase.h"

namespace Qel::Quarvo::Balancer {

void TCPSocketBase::Init(const std::string& ip, int port) {
  Socket = std::make_unique<TCPSocket>(ip, port, _password);
  _subscriptions.Add<&TCPSocketBase::SocketOnOpen>(Socket->OnOpen, this);
  _subscriptions.Add<&TCPSocketBase::SocketOnMessage>(Socket->OnMessage, this);
  _subscriptions.Add<&TCPSocketBase::SocketOnError>(Socket->OnError, this);
  _subscriptions.Add<&TCPSocketBase::SocketOnClose>(Socket->OnClose, this);
}

void TCPSocketBase::OpenConnection() {
  CloseConnection();
  Init(_ip, _port);
  Socket->Connect();
}

void TCPSocketBase::SendMessage(const ByteStringMessage& message) {
  if (!Socket) return;
  if (message.IsBinary) {
    Socket->Send(message.ByteData);
  } else {
    Socket->Send(message.StringData);
  }
}

void TCPSocketBase::CloseConnection() {
  // Joins the connection's thread, so no handler is running when the subscriptions go, and a late
  // SocketOnOpen cannot set the flag again after it is cleared below.
  if (Socket) Socket->Close();
  _subscriptions.Clear();
  _isConnected = false;
}

void TCPSocketBase::SocketOnOpen() {
  // Set before the event, so that its handlers already see IsConnected as true.
  _isConnected = true;
  OnSocketOpen.Raise();
}
void TCPSocketBase::SocketOnMessage(const ByteStringMessage& message) { OnSocketMessage.Raise(message); }
void TCPSocketBase::SocketOnError(const ErrorEventArgs& error) {
  _isConnected = false;
  OnSocketError.Raise(error.Message);
}
void TCPSocketBase::SocketOnClose(const CloseEventArgs&) {
  _isConnected = false;
  OnSocketClose.Raise();
}

}  // namespace Qel::Quarvo::Balancer
