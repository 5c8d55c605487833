/*
 * Lays down the byte order of the connection and chat messages. Each Fields list runs once with a
 * writer and once with a reader, so one edit changes both directions and must match what the other
 * end expects. Records based on SinceVersion0 also have a version 0 form, in some cases with
 * another layout; the rest serialize to nothing for that version.
 */
#include "kitlo/messages/ConnectionMessages.h"

#include "kitlo/messages/MessageIo.h"

namespace Qel::KitloCore {

template <>
struct Body<HelloMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.Provider, m.CloneId, m.UserId);
    if (io.Version == 0) {
      io(m.WorldId, m.Gender, m.Skin);
      io.Padding(16);
      // No length goes with this text, so it must stay last. The fields listed only in the other
      // branch keep their defaults when version 0 is read.
      io.TextToEnd(m.NickName);
    } else {
      io(m.SystemLanguage, m.WorldId, m.Gender, m.Skin, m.NickName, m.MultiplayerType, m.RoomId, m.Team,
         m.Peer2PeerClientType, m.ResponseCode);
    }
  }
};

template <>
struct Body<SystemMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.Message); }
};

template <>
struct Body<ChatMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.WorldId, m.ReceiverId, m.IsPrivate);
    // As in Hello, the text of version 0 runs to the end of the message and must come last.
    io.Version == 0 ? io.TextToEnd(m.Message) : io(m.Message);
  }
};

template <>
struct Body<RequestHelloMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId);
    // The gap puts RequestId at byte 26: 10 of head, 8 of UserId, 8 of padding.
    if (io.Version == 0) io.Padding(8);
    io(m.RequestId);
  }
};

template <>
struct Body<PingMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) { io(m.UserId); }
};

template <>
struct Body<DisconnectMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId);
    // Only the writer adds the padding. The reader stops after UserId, so a message without these
    // bytes can be read too.
    if (io.Version == 0 && !READS<decltype(io)>) io.Padding(24);
  }
};

template <>
struct Body<ChatRequestMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) { io(m.UserId, m.WorldId); }
};

template <>
struct Body<ChatResponseMessage> : SinceVersion0 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.WorldId);
    // Both lengths come before both texts; listing the fields in io(...) would put each length
    // next to its own text.
    io.TwoTexts(m.NickName, m.Message);
  }
};

template <>
struct Body<Peer2PeerMessage> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    io(m.UserId, m.Peer2PeerMessageType, m.Targets, m.ReliabilityMode, m.Receiver);
    io.CountedBytes(m.RawMessage);
  }
};

template <>
struct Body<ServerShowMessages> : SinceVersion1 {
  static void Fields(auto& io, auto& m) {
    // One lambda serves both directions: the writer passes constant map entries, the reader a
    // fresh pair to fill. An entry takes 5 bytes, 1 for the key and 4 for the counter.
    auto counter = [&](auto& entry) { io(entry.first, entry.second); };
    io.Each(m.Messages, 5, counter);
    io.Each(m.Blocks, 5, counter);
  }
};

// Serialize and Deserialize are defined in MessageIo.h, which the message header does not include.
// Without its line here a record would compile for callers but fail to link. These lines must
// follow the Body specializations.
template struct MessageOf<HelloMessage>;
template struct MessageOf<SystemMessage>;
template struct MessageOf<ChatMessage>;
template struct MessageOf<RequestHelloMessage>;
template struct MessageOf<PingMessage>;
template struct MessageOf<DisconnectMessage>;
template struct MessageOf<ChatRequestMessage>;
template struct MessageOf<ChatResponseMessage>;
template struct MessageOf<Peer2PeerMessage>;
template struct MessageOf<ServerShowMessages>;

}  // namespace Qel::KitloCore
