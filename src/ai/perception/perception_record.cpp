#include "ai/perception/perception_record.h"

#include "core/streams/record_fields.h"

#include <algorithm>

namespace Kovra
{
static u32 sLastSerial;

u32 TakePerceptionSerial()
{
    return ++sLastSerial;
}

void TransferFields(RecordFields &fields, const PerceptionRecord &record)
{
    const u32 version = fields.Version(9);
    fields.Set(record, PerceptionRecord());
    fields(record.mSerial, record.mEntity, record.mClass, record.mOrigin, record.mKind, record.mAge, record.mScore);
    fields(record.mPerceivedPosition, record.mDirection, record.mDistance, record.mCountdown);
    if (version < 1)
    {
        fields.Set(record.mCountdown, PerceptionRecord::kNotCounting);
    }
    version < 2 ? fields.Set(record.mState, PerceptionState(record.mKind)) : fields(record.mState);
    fields.If(version >= 3, record.mIsPreferred);
    fields.If(version >= 4, record.mAgeB);
    fields.If(version >= 5, record.mReporter);
    version < 6 ? fields.Set(record.mSourcePosition, record.mPerceivedPosition) : fields(record.mSourcePosition);
    fields.If(version >= 7, record.mStimulusSerial);
    version < 8 ? fields.Set(record.mOriginEntity, record.mEntity) : fields(record.mOriginEntity);
    fields.If(version >= 9, record.mAgeC);
    sLastSerial = std::max(sLastSerial, record.mSerial);
}
}
