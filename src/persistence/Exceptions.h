// What can be wrong with a record. Whoever reads a file catches RecordError, the base of them all, and keeps the file.
#pragma once

#include <string>

#include "kitlo/bytes/ByteReader.h"

namespace Qel::Quarvo {

class EmptyChunkException : public RecordError {  // zeros where a column should be: its file was never filled
 public:
  EmptyChunkException() : RecordError("the file holds only zeros") {}
};

class OldSerializerException : public RecordError {  // a form that is no longer read
 public:
  using RecordError::RecordError;
};

class UnsupportedVersionException : public RecordError {
 public:
  using RecordError::RecordError;
  explicit UnsupportedVersionException(uint8_t version) : RecordError(std::to_string(version)) {}
};

}  // namespace Qel::Quarvo
