#include "entity/classes/effects/affectors.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;

void ParticleAffector::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestVersion)
    {
        return;
    }
    if (version > 1)
    {
        BaseEntity::Read(stream);
    }
    SetUpdateListExcluded(true);
    TakeRecord();
    SphereAffector *sphere = GetRecord();
    if (sphere && ReadStreamU32(stream) <= 1)
    {
        sphere->mCentre = ReadVector3(stream);
        sphere->mRadius = ReadStreamFiniteF32(stream);
        sphere->mStrength = ReadStreamFiniteF32(stream);
        sphere->mIsActive = (ReadStreamU32(stream) & 1) != 0;
    }
}

void ParticleAffector::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestVersion);
    BaseEntity::Write(stream);
    const SphereAffector *own = GetRecord();
    const SphereAffector sphere = own ? *own : SphereAffector();
    WriteStreamU32(stream, 1);
    WriteStreamVector3(stream, sphere.mCentre);
    WriteStreamF32(stream, sphere.mRadius);
    WriteStreamF32(stream, sphere.mStrength);
    WriteStreamU32(stream, sphere.mIsActive);
}

void AirAffector::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        BaseEntity::Read(stream);
    }
    SetUpdateListExcluded(true);
    if (version > kNewestVersion)
    {
        return;
    }
    TakeRecord();
    if (GlobalAffector *record = GetRecord())
    {
        const u32 recordVersion = ReadStreamU32(stream);
        record->mValue = ReadStreamFiniteF32(stream);
        record->mIsActive = (ReadStreamU32(stream) & 1) != 0;
        record->mRate = recordVersion >= 2 ? ReadStreamFiniteF32(stream) : 1;
    }
}

void AirAffector::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestVersion);
    BaseEntity::Write(stream);
    const GlobalAffector *own = GetRecord();
    const GlobalAffector record = own ? *own : GlobalAffector();
    WriteStreamU32(stream, 2);
    WriteStreamF32(stream, record.mValue);
    WriteStreamU32(stream, record.mIsActive);
    WriteStreamF32(stream, record.mRate);
}

extern const EntityClass KovraEntityClass_Affector = {
    ParticleAffector::kClass, "KovraEntityClass_Affector", CreateEntity<ParticleAffector>};

extern const EntityClass KovraEntityClass_Affector_Wind = {
    AirAffector::kClass, "KovraEntityClass_Affector_Wind", CreateEntity<AirAffector>};
}
