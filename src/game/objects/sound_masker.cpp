#include "game/objects/sound_masker.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
void SoundMasker::Read(Stream &stream)
{
    Node::Read(stream);
    if (ReadStreamU32(stream) != 0)
    {
        return;
    }
    mVolume.Read(stream);
    mValue = ReadStreamU32(stream);
    mFlag = ReadStreamBool(stream);
    mScale = ReadStreamFiniteF32(stream);
    mSource = ReadStreamU32(stream);
    mExtra = ReadStreamU32(stream);
}

void SoundMasker::Write(Stream &stream) const
{
    Node::Write(stream);
    WriteStreamU32(stream, 0);
    mVolume.Write(stream);
    WriteStreamU32(stream, mValue);
    WriteStreamBool(stream, mFlag);
    WriteStreamF32(stream, mScale);
    WriteStreamU32(stream, mSource);
    WriteStreamU32(stream, mExtra);
}

extern const EntityClass DRAVIK2_ENTITYCLASS_SOUNDMASKER = {
    .mId = SoundMasker::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_SOUNDMASKER",
    .mCreate = CreateEntity<SoundMasker>,
};
}
