// The status that every function of the codec answers. A warning ends the call that raised it just as an error does;
// what was decoded before it stays in the output.
#pragma once

#include <cstdint>

namespace zel::codec {

enum [[nodiscard]] CodecStatus : uint32_t{
    kCodecOk = 0,
    kCodecFailed = 0xC0000000,         // no closer reason
    kCodecWrongState = 0xC0000001,     // not allowed in this state or mode
    kCodecFileNotOpened = 0xC0000002,  // a DCF/Exif file could not be opened by its path
    kCodecNoAccess = 0xC0000005,       // the handle was opened for something else
    kCodecOutOfMemory = 0xC0000008,
    kCodecBadHandle = 0xC0000009,  // a null pointer, or a handle that is none
    kCodecSeekFailed = 0xC0000019,
    kCodecWriteFailed = 0xC000001D,
    kCodecReadFailed = 0xC000001E,
    kCodecBadParameter = 0xC0000057,
    kCodecModeNotSupported = 0xC00000FD,
    kCodecNotSupported = 0xC00000FE,  // a format or feature that this codec does not have
    kCodecCorrupt = 0xC0000109,
    kCodecNotFound = 0xC0000300,         // no such segment, entry or thumbnail
    kCodecSourceNotOpened = 0xC0000301,  // the file layer could not open a source or destination
    kCodecEndOfData = 0xC0000302,        // no rows remain, or the input ran out
    kCodecBadDcCode = 0x80001801,
    kCodecBadAcCode = 0x80001802,
    kCodecSecondLineCount = 0x80001880,
    kCodecBadSegmentLength = 0x80001881,
    kCodecBadSampling = 0x800018C0,
    kCodecNothing = 0xFFFFFFFF,  // a probing operation found nothing, or does not apply
};

constexpr bool Failed(CodecStatus status) { return status != kCodecOk; }

}  // namespace zel::codec
