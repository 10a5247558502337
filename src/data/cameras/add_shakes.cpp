// How the picture and the pad shake. game/cameras/shakes/camera_shakes.h has what each value does.

#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "resources/data_names.h"

#include <deque>

namespace Kovra
{
using Attribute = BlueprintAttributeData;

namespace
{
struct Shake
{
    NameHash mName;
    f32 mRadius;        // metres; 0: only who has caused it feels it
    Vector3 mDegrees;   // pitch, yaw and roll, at the beginning
    Vector3 mFrequency; // swings a second
    f32 mSeconds;
    f32 mLowMotor, mHighMotor; // 0 to 1, at the beginning
    bool mUsesGameTime = true;
    bool mLoops = false; // and doesn't die away
};
}

// The roll doesn't move what is aimed at. Those of weapons have their names; automatic ones also shake with each shot.
static constexpr Shake kShakes[] = {
    {HashName("rifle"), 0, {0.14f, 0.05f, 0.6f}, {11, 9, 13}, 0.2f, 0.5f, 0.6f},
    {HashName("pistol"), 0, {0.07f, 0.04f, 0.3f}, {14, 12, 16}, 0.13f, 0.15f, 0.45f},
    {HashName("shotgun"), 0, {0.24f, 0.1f, 1}, {8, 7, 9}, 0.28f, 0.8f, 0.6f},
    {HashName("submachine_gun"), 0, {0.03f, 0.03f, 0.12f}, {17, 15, 19}, 1, 0.12f, 0, true, true},
    {HashName("submachine_gun.Shot"), 0, {0.05f, 0.03f, 0.2f}, {14, 12, 15}, 0.1f, 0.1f, 0.4f},
    {HashName("rampart_gun"), 0, {0.05f, 0.05f, 0.2f}, {13, 11, 15}, 1, 0.25f, 0, true, true},
    {HashName("rampart_gun.Shot"), 0, {0.1f, 0.05f, 0.4f}, {12, 10, 13}, 0.12f, 0.3f, 0.5f},
    {kBulletImpactShake, 12, {0.5f, 0.35f, 0.9f}, {14, 11, 12}, 0.35f, 0.8f, 0.4f, false},
    {kLieDownShake, 0, {0.4f, 0.1f, 0.5f}, {9, 7, 8}, 0.22f, 0.35f, 0.15f},
    {kStealthKillShake, 4, {0.7f, 0.5f, 0.8f}, {8, 7, 6}, 0.3f, 0.7f, 0.3f},
    {HashName(Names::kExplosionEffect), 32, {2, 1.4f, 2.6f}, {9, 7, 8}, 0.9f, 1, 0.9f},
    {HashName(kGateDustEffect), 30, {1.1f, 0.5f, 0.9f}, {12, 9, 10}, 0.55f, 0.8f, 0.4f},
    {HashName(kWallBurstEffect), 24, {1.6f, 1, 1.6f}, {9, 8, 7}, 0.8f, 1, 0.6f},
    {HashName(kRockfallEffect), 40, {1.4f, 0.8f, 1.6f}, {7, 6, 5}, 2.6f, 1, 0.4f},
    {HashName("HeavyStep"), 12, {0.25f, 0.1f, 0.3f}, {9, 7, 8}, 0.25f, 0.3f, 0},
    {HashName("Vehicle"), 9, {0.06f, 0.03f, 0.08f}, {13, 9, 11}, 1, 0.12f, 0, true, true}, // while it drives
    {HashName(Names::kSmallBlast), 25, {1.7f, 1.2f, 2.2f}, {10, 8, 9}, 0.7f, 1, 0.8f},
    {HashName(Names::kLargeBlast), 40, {2.4f, 1.7f, 3}, {8, 6, 7}, 1.1f, 1, 1},
};

/// Dies away, unless it loops.
template <class Value>
static const Curve<Value> *MakeFade(std::deque<Curve<Value>> &store, const Value &first, bool loops)
{
    constexpr u32 kSamples = 16;
    Curve<Value> &curve = store.emplace_back();
    for (u32 i = 0; i < kSamples; ++i)
    {
        const f32 left = loops ? 1 : 1 - static_cast<f32>(i) / (kSamples - 1);
        curve.mSamples.GrowAndAppend(first * (left * left));
    }
    return &curve;
}

void AddShakes(DataSet &data)
{
    // They are written when all has been added.
    static std::deque<FloatCurve> sNumbers;
    static std::deque<Vector2Track> sPairs;
    static std::deque<Vector3Track> sVectors;
    constexpr char kCategory[] = "Shakes";
    for (const Shake &shake : kShakes)
    {
        const auto getName = [&](const char *part) { return HashNameContinue(shake.mName, part); };
        const NameHash amplitude = getName(".Amplitude"), frequency = getName(".Frequency");
        const NameHash low = getName(".Low"), high = getName(".High");
        Vector3Track &steady = sVectors.emplace_back();
        InitCurveFromPoints(steady, 2, shake.mFrequency, shake.mFrequency, 0, 1);
        data.AddBlueprintCurve(kCategory, {.mName = frequency, .mVectors = &steady});
        data.AddBlueprintCurve(
            kCategory, {.mName = amplitude, .mVectors = MakeFade(sVectors, shake.mDegrees * kDegree, shake.mLoops)});
        data.AddBlueprintCurve(kCategory, {.mName = low, .mCurve = MakeFade(sNumbers, shake.mLowMotor, shake.mLoops)});
        data.AddBlueprintCurve(kCategory,
                               {.mName = high, .mPairs = MakeFade(sPairs, Vector2{shake.mHighMotor, 0}, shake.mLoops)});
        const Attribute attributes[] = {Attribute::Float("Distance.Max", shake.mRadius),
                                        Attribute::Bool("OwnerViewOnly", shake.mRadius <= 0),
                                        Attribute::Bool("OwnerViewFull", true),
                                        Attribute::Bool("UseGameTime", shake.mUsesGameTime),
                                        Attribute::Bool("Loop", shake.mLoops),
                                        Attribute::Hash("Camera.Amplitude", amplitude),
                                        Attribute::Hash("Camera.Frequency", frequency),
                                        Attribute::Float("Camera.Duration", shake.mSeconds),
                                        Attribute::Hash("Rumble.Motor1.Amplitude", low),
                                        Attribute::Float("Rumble.Motor1.Duration", shake.mSeconds),
                                        Attribute::Hash("Rumble.Motor2.Amplitude", high),
                                        Attribute::Float("Rumble.Motor2.Duration", shake.mSeconds * 0.6f)};
        data.AddBlueprint(kCategory, {shake.mName, 0, attributes});
    }
}
}
