#include "audio/space/phonon_chunk.h"

#include "audio/sounds/sound_chunks.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <initializer_list>

namespace Kovra
{
namespace
{
enum PhononVersion : u32
{
    kWithTurnedZone = 1,
    kWithShapeSet = 2,
    kWithEditorWord = 3,
    kWithFlagWord = 4, // and the outer radius
    kWithToolData = 5,
    kWithZoneFade = 6,
    kWithRetriggerInterval = 7,
    kPhononVersion = 7,
};
}

static constexpr u32 kHasEditorData = 1; // in the header's fourth word
static constexpr u32 kLeastPhononSize = 100;

/// Old files store each flag as a byte.
static void ReadOldFlags(Phonon &phonon, Stream &stream, u32 version, std::initializer_list<u32> flags)
{
    for (const u32 flag : flags)
    {
        phonon.mFlags |= version < kWithFlagWord && ReadStreamBool(stream) ? flag : 0;
    }
}

static void ReadZoneShapes(Phonon &phonon, Stream &stream, u32 version)
{
    if (version >= kWithShapeSet)
    {
        return phonon.mShapes.Read(stream);
    }
    const Bounds box = ReadBounds(stream);
    const Quaternion rotation = version >= kWithTurnedZone ? ReadQuaternion(stream) : Quaternion();
    if (phonon.mFlags & kPhononHasZone)
    {
        phonon.mShapes.AddShape(new (std::nothrow) VolumeBox(box, rotation));
    }
}

static void ReadPhonon(Phonon &phonon, const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    const NameHash eventName = ReadStreamU32(stream);
    phonon.mFlags = version >= kWithFlagWord ? ReadStreamU32(stream) : 0;
    phonon.mPosition = ReadVector3(stream);
    ReadOldFlags(phonon, stream, version, {kPhononIsTurned});
    phonon.mOrientation = ReadQuaternion(stream);
    phonon.mMinDistance = ReadStreamF32(stream);
    phonon.mRadius = ReadStreamF32(stream);
    phonon.mInnerHalfExtents = ReadVector3(stream);
    phonon.mHalfExtents = ReadVector3(stream);
    ReadOldFlags(phonon,
                 stream,
                 version,
                 {kPhononIsBox, kPhononStartsActive, kPhononRetriggers, kPhononHasZone, kPhononZoneInverted});
    ReadZoneShapes(phonon, stream, version);
    ReadOldFlags(phonon, stream, version, {kPhononTriggeredByRadius});
    phonon.mTriggerRadius = ReadStreamF32(stream);
    ReadOldFlags(phonon, stream, version, {kPhononTriggeredByBox});
    phonon.mTriggerBox = ReadBounds(stream);
    phonon.mOuterRadius = version >= kWithFlagWord ? ReadStreamF32(stream) : 0;
    if (header.mFourth & kHasEditorData)
    {
        SkipStreamBytes(stream, 8);
        ReadStreamString(stream, nullptr, 0);
        SkipStreamBytes(stream, version >= kWithEditorWord ? 4 : 0);
    }
    if (version >= kWithToolData)
    {
        SkipSoundToolData(stream);
    }
    phonon.mZoneFadeDistance = version >= kWithZoneFade ? ReadStreamF32(stream) : 0;
    phonon.mRetriggerInterval = version >= kWithRetriggerInterval ? ReadStreamF32(stream) : 0;

    // One that is damaged stays silent.
    phonon.mIsActive = phonon.mFlags & kPhononStartsActive;
    phonon.mSoundEvent = eventName && !stream.HasFailed() ? FindSoundEvent(eventName) : nullptr;
    if (phonon.mSoundEvent)
    {
        AddSoundUser(*phonon.mSoundEvent);
    }
}

static void WritePhonon(Stream &stream, const PhononData &data)
{
    const PhononSettings &phonon = data.mSettings;
    const VolumeShapeSet noShapes;
    WriteStreamU32(stream, data.mEvent);
    WriteStreamU32(stream, phonon.mFlags);
    WriteStreamVector3(stream, phonon.mPosition);
    WriteQuaternion(stream, phonon.mOrientation);
    WriteStreamF32(stream, phonon.mMinDistance);
    WriteStreamF32(stream, phonon.mRadius);
    WriteStreamVector3(stream, phonon.mInnerHalfExtents);
    WriteStreamVector3(stream, phonon.mHalfExtents);
    (data.mShapes ? *data.mShapes : noShapes).Write(stream);
    WriteStreamF32(stream, phonon.mTriggerRadius);
    WriteBounds(stream, phonon.mTriggerBox);
    WriteStreamF32(stream, phonon.mOuterRadius);
    WriteStreamU32(stream, 0); // no tool data
    WriteStreamF32(stream, phonon.mZoneFadeDistance);
    WriteStreamF32(stream, phonon.mRetriggerInterval);
}

bool ReadPhononChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > kPhononVersion)
    {
        return false;
    }
    for (u32 left = ReadStreamCount(stream, kLeastPhononSize); left > 0 && !stream.HasFailed(); --left)
    {
        Phonon dropped;
        Phonon *phonon = CreatePhonon(ReadStreamU32(stream));
        ReadPhonon(phonon ? *phonon : dropped, header, stream);
    }
    return !stream.HasFailed();
}

void WritePhononChunk(Stream &stream, Span<const PhononData> phonons)
{
    BeginChunk(stream, ChunkCode("SDPH"), kPhononVersion, 0);
    WriteStreamU32(stream, phonons.mCount);
    for (const PhononData &phonon : phonons)
    {
        WriteStreamU32(stream, phonon.mGuid);
        WritePhonon(stream, phonon);
    }
    EndChunk(stream);
}
}
