// How the player sees his best shots: the stages of the bullet camera, and which of them go together. Times are real
// seconds, angles degrees. game/cameras/bulletcam/stages/ has what each value does.

#include "data/data_set.h"
#include "data/name_for_hash.h"
#include "data/people/figure.h"
#include "data/people/victim_parts.h"
#include "data/weapons/weapons.h"
#include "frontend/hud/hud_effects.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/cameras/bulletcam/victim_view.h"
#include "game/characters/reference_points.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/data_names.h"

#include <initializer_list>
#include <vector>

namespace Kovra
{
using Attribute = BlueprintAttributeData;

static Attribute Float(DataName name, f32 value)
{
    return Attribute::Float(name, value);
}

static Attribute Hash(DataName name, NameHash value)
{
    return Attribute::Hash(name, value);
}

static Attribute Name(DataName name, const char *value)
{
    return Attribute::Hash(name, HashName(value));
}

static void AddNamed(DataSet &data, const char *category, const char *name, std::initializer_list<Attribute> attributes)
{
    data.AddBlueprint(category, {HashName(name), 0, {attributes.begin(), static_cast<u32>(attributes.size())}});
}

static void AddStartUps(DataSet &data)
{
    // Before the muzzle, as the bullet comes out.
    AddNamed(data,
             "BulletCamPhase",
             "Muzzle",
             {Name("Type", "StartUp"),
              Float("Duration", 1.1f),
              Float("TimeScale", 0.02f),
              Float("Bullet.SpinRate", 1500),
              Float("Bullet.Distance.Final", 1.3f),
              Float("Camera.FieldOfView.Initial", 42),
              Float("Camera.FieldOfView.Final", 34),
              Hash("Camera.Target", kMuzzleLocator),
              Hash("Camera.Anchor", kMuzzleLocator),
              Float("Camera.Angle", 28),
              Float("Camera.Offset.Initial", 1),
              Float("Camera.Offset.Final", 1.25f),
              Float("Camera.Path.MinimumClear", 0.5f)});
    // Over his shoulder.
    AddNamed(data,
             "BulletCamPhase",
             "Shoulder",
             {Name("Type", "StartUp"),
              Float("Duration", 0.9f),
              Float("TimeScale", 0.02f),
              Float("Bullet.SpinRate", 1500),
              Float("Bullet.Distance.Final", 4),
              Float("Camera.FieldOfView.Initial", 50),
              Float("Camera.FieldOfView.Final", 38),
              Hash("Camera.Target", kMuzzleLocator),
              Hash("Camera.Anchor", BoneName::kEyes),
              Float("Camera.Angle", 155),
              Float("Camera.Offset.Initial", 0.9f),
              Float("Camera.Offset.Final", 0.6f),
              Float("Camera.Path.MinimumClear", 0.5f)});
}

/// Beside the rifle's lock: the trigger comes back, the striker falls.
static void AddLock(DataSet &data)
{
    const HashedName chamber = NameForHash("", kCasingLocator);
    AddNamed(data,
             "BulletCamPhase",
             "Lock",
             {Name("Type", "StartUp"),
              Float("Duration", 1),
              Float("TimeScale", 0.02f),
              Name(PhaseAttribute::kWeaponClip, kRifleFires),
              Float("Shooter.AnimationSpeed", 0.1f),
              Float("Bullet.SpinRate", 1500),
              Float("Bullet.Distance.Final", 1),
              Float("Camera.FieldOfView.Initial", 40),
              Float("Camera.FieldOfView.Final", 46),
              Name("Camera.Target", chamber.mText),
              Name("Camera.Anchor", chamber.mText),
              Float("Camera.Angle", 125),
              Float("Camera.Offset.Initial", 0.32f),
              Float("Camera.Offset.Final", 0.4f),
              Float("Camera.Path.MinimumClear", 0.5f)});
}

static void AddTravels(DataSet &data)
{
    AddNamed(data,
             "BulletCamPhase",
             "Ride",
             {Name("Type", "Travel"),
              Float("Duration", 1.5f),
              Float("Duration.ImpactTime", 1.5f),
              Name("Sound.Travel", "BulletCam.Flight"),
              Float("Sound.Travel.Time", 0.02f),
              Float("TimeScale", 0.05f),
              Float("Bullet.SpinRate", 1500),
              Float("Camera.FieldOfView.Initial", 46),
              Float("Camera.FieldOfView.Final", 38),
              Float("Wobble.Angle.Initial", 165),
              Float("Wobble.Angle.Final", 115),
              Float("Wobble.MinimumFree", 0.6f),
              Float("Camera.Offset.Initial", 0.3f),
              Float("Camera.Offset.Final", 0.45f),
              Float("Camera.Radius", 0.1f)});
    AddNamed(data,
             "BulletCamPhase",
             "Await",
             {Name("Type", "TravelVictim"),
              Float("Duration", 1.6f),
              Float("Duration.ImpactTime", 1.6f),
              Name("Sound.Travel", "BulletCam.Flight"),
              Float("Sound.Travel.Time", 0.02f),
              Float("TimeScale", 0.05f),
              Float("Bullet.SpinRate", 1500),
              Hash("Camera.Shooter", BoneName::kMiddle),
              Hash("Camera.Target.Victim", BoneName::kMiddle),
              Hash("Camera.Anchor", BoneName::kEyes),
              Float("Camera.Look.Initial", 0),
              Float("Camera.Look.Final", 0.9f),
              Float("Camera.Side.Initial", 0.3f),
              Float("Camera.Side.Final", 0.9f),
              Float("Camera.Offset.Initial", -1.2f),
              Float("Camera.Offset.Final", -0.8f),
              Float("Camera.FieldOfView.Near", 34),
              Float("Camera.FieldOfView.Initial", 14),
              Float("Camera.FieldOfView.Final", 55),
              Float("Camera.Distance.Near", 15),
              Float("Camera.Distance.Far", 100),
              Float("Camera.Path.MinimumClear", 0.5f)});
}

static void AddHits(DataSet &data)
{
    AddNamed(data,
             "BulletCamPhase",
             "Orbit",
             {Name("Type", "HitOrbit"),
              Float("Duration", 3.6f),
              Float("Duration.ImpactTime", 0.5f),
              Float("Duration.ExitTime", 0.65f),
              Float("TimeScale", 0.04f),
              Float("TimeScale.AfterImpact", 0.4f),
              Name(PhaseAttribute::kImpactSound, "BulletCam.Impact"),
              Name(PhaseAttribute::kEntrySound, "BulletCam.Impact"),
              Name(PhaseAttribute::kPartSound, "BulletCam.Bone"),
              Attribute::Bool("Victim.ShowParts", true),
              Attribute::Bool("Victim.PartsOptional", true),
              Name(PhaseAttribute::kExitEffect, Names::kFleshImpactEffect),
              Float("Bullet.SpinRate", 1500),
              Float("Hit.Distance.Start", -1.4f),
              Float("Hit.Distance.End", 5),
              Float("Camera.FieldOfView.Initial", 44),
              Float("Camera.FieldOfView.Final", 52),
              Float("Camera.Offset.Initial", 1.9f),
              Float("Camera.Offset.Final", 3),
              Float("Camera.Orbit.Speed", 22),
              Float("Camera.Orbit.MaxAngle", 150),
              Float("Camera.MinimumRotation", 12),
              Float("SlowMotion.Start", 0.4f),
              Float("SlowMotion.End", 1),
              Float("SlowMotion.TimeScale", 0.12f),
              Float("SlowMotion.Distance.Start", -0.4f),
              Float("SlowMotion.Distance.End", 2.5f),
              Float("SlowMotion.SpinRate", 500),
              Float("SlowMotion.FieldOfView.Initial", 43),
              Float("SlowMotion.FieldOfView.Final", 43),
              Float("SlowMotion.Offset.Initial", 2),
              Float("SlowMotion.Offset.Final", 2.1f),
              Float("SlowMotion.Orbit.Speed", 10)});
    // Something that goes off, from farther away.
    AddNamed(data,
             "BulletCamPhase",
             "Blast",
             {Name("Type", "HitOrbit"),
              Float("Duration", 3.4f),
              Float("Duration.ImpactTime", 0.5f),
              Float("Duration.ExitTime", 0.5f),
              Float("TimeScale", 0.04f),
              Float("TimeScale.AfterImpact", 0.3f),
              Name(PhaseAttribute::kImpactSound, "BulletCam.Impact"),
              Float("Bullet.SpinRate", 1500),
              Float("Hit.Distance.Start", -4),
              Float("Camera.FieldOfView.Initial", 46),
              Float("Camera.FieldOfView.Final", 60),
              Float("Camera.Offset.Initial", 4),
              Float("Camera.Offset.Final", 8),
              Float("Camera.Orbit.Speed", 14),
              Float("Camera.Orbit.MaxAngle", 120),
              Float("Camera.MinimumRotation", 8)});
    AddNamed(data,
             "BulletCamPhase",
             "Dolly",
             {Name("Type", "HitDolly"),
              Float("Duration", 3.2f),
              Float("Duration.ImpactTime", 0.4f),
              Float("Duration.ExitTime", 0.5f),
              Float("TimeScale", 0.04f),
              Float("TimeScale.AfterImpact", 0.4f),
              Name(PhaseAttribute::kImpactSound, "BulletCam.Impact"),
              Name(PhaseAttribute::kEntrySound, "BulletCam.Impact"),
              Name(PhaseAttribute::kPartSound, "BulletCam.Bone"),
              Attribute::Bool("Victim.ShowParts", true),
              Attribute::Bool("Victim.PartsOptional", true),
              Name(PhaseAttribute::kExitEffect, Names::kFleshImpactEffect),
              Float("Bullet.SpinRate", 1500),
              Float("Hit.Distance.Start", -1.4f),
              Float("Hit.Distance.End", 6),
              Float("Camera.FieldOfView.Initial", 46),
              Float("Camera.FieldOfView.Impact", 42),
              Float("Camera.FieldOfView.Final", 50),
              Float("Camera.Offset.Initial", 1.6f),
              Float("Camera.Offset.Impact", 1.9f),
              Float("Camera.Offset.Final", 3.6f),
              Float("Camera.Path.MinimumClear", 0.6f),
              Float("Wave.Distance", 0.4f), // metres in which it opens the body
              Float("Wave.Radius", 0.4f),
              Attribute::Integer(HashName("Wave.Count.Min"), 2),
              Attribute::Integer(HashName("Wave.Count.Max"), 4)});
    AddNamed(data,
             "BulletCamPhase",
             "Through",
             {Name("Type", "HitVictim"),
              Float("Duration", 2.8f),
              Name(PhaseAttribute::kImpactSound, "BulletCam.Impact"),
              Name(PhaseAttribute::kEntrySound, "BulletCam.Impact"),
              Name(PhaseAttribute::kPartSound, "BulletCam.Bone"),
              Attribute::Bool("Victim.ShowParts", true),
              Attribute::Bool("Victim.PartsOptional", true),
              Name(PhaseAttribute::kExitEffect, Names::kFleshImpactEffect),
              Float("Bullet.SpinRate", 1500),
              Float("Hit.Distance.Start", -1.4f),
              Float("Hit.Distance.End", 2.5f),
              Float("Victim.01.Duration", 2.8f),
              Float("Victim.01.Duration.ImpactTime", 0.5f),
              Float("Victim.01.Duration.ExitTime", 0.7f),
              Float("Victim.01.TimeScale.PreHit", 0.04f),
              Float("Victim.01.TimeScale.Internal", 0.08f),
              Float("Victim.01.TimeScale.PostExit", 0.45f),
              Float("Victim.01.Camera.Angle.Initial", 40),
              Float("Victim.01.Camera.Angle.Final", 85),
              Float("Victim.01.Camera.Offset.Initial", 1.8f),
              Float("Victim.01.Camera.Offset.Final", 2.8f),
              Float("Victim.01.Camera.FieldOfView.Initial", 44),
              Float("Victim.01.Camera.FieldOfView.Final", 50),
              Attribute::Bool("Victim.01.Camera.LookAtBullet", false),
              Attribute::Bool("Victim.01.Camera.TrackBullet", false)});
}

/// For matches, where nobody waits for the shooter: no start, a quick flight, and the victim falls.
static void AddMatchStages(DataSet &data)
{
    AddNamed(data,
             "BulletCamPhase",
             "Rush",
             {Name("Type", "Travel"),
              Float("Duration", 0.45f),
              Float("Duration.ImpactTime", 0.45f),
              Float("TimeScale", 1), // the others play on
              Name("Sound.Travel", "BulletCam.Flight"),
              Float("Sound.Travel.Time", 0.02f),
              Float("Bullet.SpinRate", 1500),
              Float("Camera.FieldOfView.Initial", 46),
              Float("Camera.FieldOfView.Final", 40),
              Float("Wobble.Angle.Initial", 165),
              Float("Wobble.Angle.Final", 172),
              Float("Wobble.MinimumFree", 0.6f),
              Float("Camera.Offset.Initial", 0.3f),
              Float("Camera.Offset.Final", 0.45f),
              Float("Camera.Radius", 0.1f)});
    AddNamed(data,
             "BulletCamPhase",
             "Fall",
             {Name("Type", "HitOrbit"),
              Float("Duration", 1.15f),
              Float("Duration.ImpactTime", 0.1f),
              Float("Duration.ExitTime", 0.15f),
              Float("TimeScale", 1),
              Float("TimeScale.AfterImpact", 1),
              Name(PhaseAttribute::kImpactSound, "BulletCam.Impact"),
              Name(PhaseAttribute::kEntryEffect, Names::kFleshImpactEffect),
              Name(PhaseAttribute::kExitEffect, Names::kFleshImpactEffect),
              Float("Bullet.SpinRate", 1500),
              Float("Hit.Distance.Start", -1.4f),
              Float("Hit.Distance.End", 5),
              Float("Camera.FieldOfView.Initial", 46),
              Float("Camera.FieldOfView.Final", 54),
              Float("Camera.Offset.Initial", 2.2f),
              Float("Camera.Offset.Final", 3.2f),
              Float("Camera.Orbit.Speed", 14),
              Float("Camera.Orbit.MaxAngle", 150),
              Float("Camera.MinimumRotation", 8)});
}

/// Bones that crack when a bullet passes.
static void AddVictimParts(DataSet &data)
{
    constexpr char kCategory[] = "BulletCamVictim";
    data.AddBlueprint(kCategory, {HashName("Actor"), 0, {}});
    for (const VictimPartBox &part : kVictimParts)
    {
        Attribute attributes[] = {
            Name(VictimPartAttribute::kBone, part.mName),
            Float(VictimPartAttribute::kAngle, part.mAngle),
            Float(VictimPartAttribute::kExtent[0], part.mHalfSize.x),
            Float(VictimPartAttribute::kExtent[1], part.mHalfSize.y),
            Float(VictimPartAttribute::kExtent[2], part.mHalfSize.z),
            // Only ribs have pieces.
            Attribute::Integer(VictimPartAttribute::kHides[0], part.mBone == kChest ? kUnbrokenSlot : -1),
            Attribute::Integer(VictimPartAttribute::kShows, part.mBone == kChest ? kBrokenSlot : -1)};
        data.AddBlueprint(kCategory, {HashName(part.mName), HashName("Actor"), attributes});
    }
}

/// For bullets from a rifle. The rules say which shots are worth it.
static void AddRifleCam(DataSet &data, const char *name, const char *shot, std::initializer_list<Attribute> rules)
{
    std::vector<Attribute> attributes = {Name("Sequence.01", shot),
                                         Name(BulletCamAttribute::kModel, "bullet"),
                                         Name(BulletCamAttribute::kSpentModel, "spent_bullet"),
                                         Name(BulletCamAttribute::kTrail, Names::kBulletTrailEffect),
                                         Name(BulletCamAttribute::kSpentTrail, Names::kBloodTrailEffect),
                                         Name(BulletCamAttribute::kStartSound, "BulletCam.Start"),
                                         Name(BulletPictureAttribute::kSet, kBulletPicture),
                                         Float(BulletPictureAttribute::kStrength, 1),
                                         Float(BulletPictureAttribute::kInTime, 0.005f), // time nearly stands still
                                         Float(BulletPictureAttribute::kOutTime, 0.4f)};
    attributes.insert(attributes.end(), rules);
    data.AddBlueprint("BulletCam", {HashName(name), 0, attributes});
}

void AddBulletCams(DataSet &data)
{
    AddVictimParts(data);
    AddStartUps(data);
    AddLock(data);
    AddTravels(data);
    AddHits(data);
    AddNamed(data,
             "BulletCam",
             "RifleShot",
             {Name("StartUp.01", "Muzzle"),
              Name("StartUp.02", "Shoulder"),
              Name("StartUp.03", "Lock"),
              Name("Travel.01", "Ride"),
              Float("Travel.01.Weight", 2),
              Name("Travel.02", "Await"),
              Name("Hit.01", "Orbit"),
              Float("Hit.01.Weight", 2),
              Name("Hit.02", "Dolly"),
              Name("Hit.03", "Through")});
    AddRifleCam(data,
                "Rifle",
                "RifleShot",
                {Name(BulletCamAttribute::kPrivateSet, "MatchRifle"),
                 Float(BulletCamRule::kLeastDistance, 25),         // metres to the victim
                 Attribute::Bool(BulletCamRule::kNeedsKill, true), // he must die
                 Attribute::Bool(BulletCamRule::kIsForAll, true),
                 Float(BulletCamRule::kCrowdRadius, 5)}); // who stands so near adds to the score
    AddMatchStages(data);
    AddNamed(data, "BulletCam", "MatchShot", {Name("Travel.01", "Rush"), Name("Hit.01", "Fall")});
    AddRifleCam(data, "MatchRifle", "MatchShot", {});
    const Attribute matchRules[] = {Float(MatchCamRule::kLeastHealth, 90), // a hit ends it
                                    Float(MatchCamRule::kGrenadeDistance, 10),
                                    Float(MatchCamRule::kEnemyDistance, 15),
                                    Float(MatchCamRule::kEnemyHeight, 8)};
    data.AddBlueprint(kTuningCategory, {kMatchCamRules, 0, matchRules});
    AddNamed(data,
             "BulletCam",
             "PowderShot",
             {Name("StartUp.01", "Muzzle"),
              Name("StartUp.02", "Shoulder"),
              Name("Travel.01", "Ride"),
              Name("Hit.01", "Blast")});
    AddRifleCam(data,
                "Powder",
                "PowderShot",
                {Float(BulletCamRule::kLeastDistance, 20), // metres to it
                 Attribute::Bool(BulletCamRule::kIsForAll, true),
                 Attribute::Bool(BulletCamRule::kIsAlwaysAllowed, true)}); // however lately there was another
    // How often they come. For some time the next has to be so many times as good that none is.
    struct Frequency
    {
        NameHash mName;
        f32 mGain, mPause; // seconds
    };
    constexpr Frequency kFrequencies[] = {{kBulletCamFrequencies[1], 1e4f, 150},
                                          {kBulletCamFrequencies[2], 1e4f, 90},
                                          {kBulletCamFrequencies[3], 1e4f, 60},
                                          {kBulletCamFrequencies[4], 0, 0}};
    for (const Frequency &row : kFrequencies)
    {
        const Attribute attributes[] = {Float(FrequencyAttribute::kGain, row.mGain),
                                        Float(FrequencyAttribute::kFirstDecay, row.mPause),
                                        Float(FrequencyAttribute::kDecay, 0)};
        data.AddBlueprint(kScoreCategory, {row.mName, 0, attributes});
    }
}
}
