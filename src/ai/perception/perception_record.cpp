#include "ai/perception/perception_record.h"

#include "core/streams/primitives.h"

namespace Kovra
{
static constexpr u32 kVersion = 9;
static u32 sLastSerial;

u32 TakePerceptionSerial()
{
    return ++sLastSerial;
}

PerceptionRecord ReadPerceptionRecord(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    PerceptionRecord record;
    if (version > kVersion)
    {
        stream.Fail("a perception record of an unknown version");
        return record;
    }
    record.mSerial = ReadStreamU32(stream);
    record.mEntity = ReadStreamU32(stream);
    record.mClass = ReadStreamU32(stream);
    record.mOrigin = PerceptionOrigin(ReadStreamI32(stream));
    record.mKind = ReadStreamU32(stream);
    record.mAge = ReadStreamF32(stream);
    record.mScore = ReadStreamF32(stream);
    record.mPerceivedPosition = ReadStreamValue<Vector3>(stream);
    record.mDirection = ReadStreamValue<Vector3>(stream);
    record.mDistance = ReadStreamF32(stream);
    const f32 countdown = ReadStreamF32(stream);
    record.mCountdown = version >= 1 ? countdown : PerceptionRecord::kNotCounting;
    record.mState = PerceptionState(version >= 2 ? ReadStreamI32(stream) : i32(record.mKind));
    record.mIsPreferred = version >= 3 && ReadStreamBool(stream);
    record.mAgeB = version >= 4 ? ReadStreamF32(stream) : 0;
    record.mReporter = version >= 5 ? ReadStreamU32(stream) : kNoEntity;
    record.mSourcePosition = version >= 6 ? ReadStreamValue<Vector3>(stream) : record.mPerceivedPosition;
    record.mStimulusSerial = version >= 7 ? ReadStreamU32(stream) : 0;
    record.mOriginEntity = version >= 8 ? ReadStreamU32(stream) : record.mEntity;
    record.mAgeC = version >= 9 ? ReadStreamF32(stream) : 0;
    sLastSerial = record.mSerial > sLastSerial ? record.mSerial : sLastSerial;
    return record;
}

void WritePerceptionRecord(const PerceptionRecord &record, Stream &stream)
{
    WriteStreamU32(stream, kVersion);
    WriteStreamU32(stream, record.mSerial);
    WriteStreamU32(stream, record.mEntity);
    WriteStreamU32(stream, record.mClass);
    WriteStreamI32(stream, i32(record.mOrigin));
    WriteStreamU32(stream, record.mKind);
    WriteStreamF32(stream, record.mAge);
    WriteStreamF32(stream, record.mScore);
    WriteStreamBytes(stream, sizeof(Vector3), &record.mPerceivedPosition);
    WriteStreamBytes(stream, sizeof(Vector3), &record.mDirection);
    WriteStreamF32(stream, record.mDistance);
    WriteStreamF32(stream, record.mCountdown);
    WriteStreamI32(stream, i32(record.mState));
    WriteStreamBool(stream, record.mIsPreferred);
    WriteStreamF32(stream, record.mAgeB);
    WriteStreamU32(stream, record.mReporter);
    WriteStreamBytes(stream, sizeof(Vector3), &record.mSourcePosition);
    WriteStreamU32(stream, record.mStimulusSerial);
    WriteStreamU32(stream, record.mOriginEntity);
    WriteStreamF32(stream, record.mAgeC);
}
}
