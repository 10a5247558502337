#include "ai/perception/contact_sensor.h"

#include "ai/perception/character_brain.h"
#include "ai/perception/senses_settings.h"
#include "ai/perception/squad_reports.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/physics_component.h"

namespace Kovra
{
PerceptionRecord *ContactSensor::FindRecord(EntityId entity)
{
    for (PerceptionRecord &record : mRecords)
    {
        if (entity != kNoEntity && record.mEntity == entity)
        {
            return &record;
        }
    }
    return nullptr;
}

void ContactSensor::Update(f32 step)
{
    const SensesSettings &settings = mBrain.GetSettings();
    const bool forgets = mBrain.SquadForgets();
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        record.mAge += step;
        record.mAgeB += 2 * step;
        const Actor *other = FindActor(record.mEntity);
        if (!other || other->GetHealth() <= 0 || (forgets && record.mAge >= settings.mForgetsTouched))
        {
            mRecords.RemoveArrayElements(i - 1);
        }
        else if (record.mReporter == kNoEntity && record.mAge > settings.mShareDelay && record.mAge < kOldNews &&
                 AcceptsSquadReport(record))
        {
            mBrain.ShareWithSquad(record);
        }
    }
}

void ContactSensor::RememberTouch(const Actor &other)
{
    PerceptionRecord *known = FindRecord(other.GetId());
    PerceptionRecord record = known ? *known : PerceptionRecord();
    record.mEntity = other.GetId();
    record.mClass = other.GetClassId();
    record.mKind = StimulusKind::kNone;
    record.mAge = 0;
    record.mSourcePosition = other.GetPosition();
    record.mPerceivedPosition = GetEntityUpperPoint(other);
    record.mDirection = record.mSourcePosition - mBrain.GetActor().GetPosition();
    record.mDistance = NormaliseVector3(record.mDirection);
    if (known)
    {
        *known = record;
    }
    else
    {
        AddRecord(record);
    }
}

void ContactSensor::Track()
{
    const Actor &self = mBrain.GetActor();
    const PhysicsComponent *body = self.GetPhysicsComponent();
    if (!body)
    {
        return;
    }
    for (const ContactPartner &partner : body->GetContactPartners())
    {
        const Actor *other = FindActor(partner.mEntity);
        if (other && other->GetHealth() > 0 && other->GetTeam() != self.GetTeam())
        {
            RememberTouch(*other);
        }
    }
}

PerceptionRecord *ContactSensor::NearestRecord()
{
    const Vector3 place = mBrain.GetActor().GetPosition();
    PerceptionRecord *best = nullptr;
    f32 bestDistance = 0;
    for (PerceptionRecord &record : mRecords)
    {
        const Vector3 way = record.mPerceivedPosition - place;
        const f32 distance = Dot3(way, way);
        const bool isTold = record.mKind != StimulusKind::kNone;
        const bool isBetter = !best || (best->mKind == StimulusKind::kNone && isTold) ||
                              (record.mKind == best->mKind && distance < bestDistance);
        if (isBetter)
        {
            best = &record;
            bestDistance = distance;
        }
    }
    return best;
}

PerceptionRecord *ContactSensor::RememberEntityAt(EntityId entity, const Vector3 &perceived, const Vector3 &source,
                                                  u32 kind)
{
    if (PerceptionRecord *known = FindRecord(entity))
    {
        return known;
    }
    PerceptionRecord record;
    record.mEntity = entity;
    record.mClass = kActorClass;
    record.mKind = kind;
    record.mAgeC = 1e30f;
    record.mPerceivedPosition = perceived;
    record.mSourcePosition = source;
    record.mDirection = perceived - mBrain.GetEyePosition();
    record.mDistance = NormaliseVector3(record.mDirection);
    record.mState = PerceptionState::Remembered;
    record.mReporter = mBrain.GetActor().mSquad;
    return AddRecord(record);
}
}
