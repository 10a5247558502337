#pragma once

// One template of each kind, with something in every field.

#include "core/text/name_hash.h"
#include "world/object_templates.h"
#include "world/rules/part_rules.h"
#include "world/rules/rule_conditions.h"
#include "world/rules/rule_responses.h"

#include <functional>

namespace Kovra
{
inline void AddSampleShapes(VolumeShapeSet &shapes)
{
    shapes.AddShape(new VolumeBox({{-1, 2}, {-3, 0}, {-1, 1}}));
    shapes.AddShape(new VolumeSphere({0, -1, 0}, 2));
}

inline void FillSampleCompound(CompoundTemplate &compound)
{
    compound.mFlags = CompoundTemplate::IsRulePart | CompoundTemplate::RegistersMembers;
    compound.mSwitchCount = 2;
    for (const u32 member : {11u, 12u, 13u})
    {
        compound.mMembers.GrowAndAppend(member);
    }
    compound.mTriggers.GrowAndAppend(12u);
    auto *rule = new PartRuleDefinition;
    rule->mCondition = new PartStateCondition(HashName("cracked"));
    rule->mResponse = new PartPiecesResponse({1, {HashName("broken")}});
    compound.mRules.GrowAndAppend(rule);
    CompoundTemplate::State whole, broken;
    whole.mName = HashName("whole");
    whole.mMappings.GrowAndAppend({11, 0, kStateOn});
    whole.mMappings.GrowAndAppend({12, 1, HashName("open")});
    whole.mThresholds.GrowAndAppend({HashName("cracked"), 50});
    broken.mName = HashName("broken");
    broken.mMappings.GrowAndAppend({13, 0, kStateOn});
    compound.mStates.GrowAndAppend(std::move(whole));
    compound.mStates.GrowAndAppend(std::move(broken));
}

/// Calls visit(objectTemplate) for one of each kind.
inline void VisitSampleTemplates(const std::function<void(const ObjectTemplate &)> &visit)
{
    u32 id = 100;
    const auto show = [&](ObjectTemplate &objectTemplate)
    {
        objectTemplate.mId = ++id;
        objectTemplate.mBlueprintName = HashName("Sample");
        objectTemplate.mVersion = 3;
        visit(objectTemplate);
    };
    ModelTemplate model;
    model.mModel = HashName("barrel");
    model.mClip = 5;
    model.mFlags |= ModelTemplate::FreeBody;
    model.mTransitionSwitches[1] = true;
    model.mSpeed = 2;
    model.mPassesSight = true;
    model.mGameScale = 0.5f;
    show(model);
    SoundTemplate sound;
    sound.mEvent = 7;
    sound.mFlags = SoundTemplate::Enabled;
    show(sound);
    CompoundTemplate compound;
    FillSampleCompound(compound);
    show(compound);
    AliasTemplate alias;
    alias.mTarget = 11;
    alias.mLocator = HashName("Hook");
    alias.mOffset = {0, 1, 0};
    alias.mFlags = AliasTemplate::HasOffset | AliasTemplate::FollowsMainMember;
    show(alias);
    EffectObjectTemplate effect;
    effect.mEffect = 9;
    effect.mShape = {.mKind = SpawnShape::Kind::Box, .mSize = {0, 0, 0, 0, 0, 4}};
    effect.mMostDelay = 2;
    effect.mFlags = EffectObjectTemplate::HidesWithObject;
    show(effect);
    CoronaTemplate corona;
    corona.mTexture = 3;
    show(corona);
    LightShaftTemplate shaft;
    shaft.mChannels[1].mScrollRate = 6;
    show(shaft);
    ProjectorTemplate projector;
    projector.mFlags = ProjectorTemplate::Spot | ProjectorTemplate::ModulatesStrength;
    projector.mShadow.mFlags = LightShadow::AnyCasters;
    show(projector);
    LightTemplate light;
    light.mColour = {1, 0.5f, 0.2f};
    light.mShadow.mParam1 = 2;
    show(light);
    ToggleTemplate toggle;
    toggle.mOnTime = {2, 3};
    show(toggle);
    ColourCurveTemplate curve;
    curve.mMode |= ColourCurveTemplate::Flickers | ColourCurveTemplate::ChangesColour;
    InitCurveFromPoints(curve.mColour, 4, Vector4{1, 0, 0, 1}, Vector4{0, 1, 0, 1}, 0, 1);
    InitCurveFromPoints(curve.mFlicker, 2, 0.1f, 0.5f, 0, 1);
    show(curve);
    ValueTemplate value;
    value.mValue = 40;
    show(value);
    MarkerTemplate marker;
    show(marker);
    CategoryMarkerTemplate categoryMarker;
    categoryMarker.mCategory = 8;
    show(categoryMarker);
    MessagePulseTemplate message;
    message.mFlags = MessagePulseTemplate::HitsOthers;
    message.mInterval = 3;
    show(message);
    VolumePulseTemplate pulse;
    AddSampleShapes(pulse.mShapes);
    show(pulse);
    TwoBodyConstraintTemplate hinge;
    hinge.mBodies[0] = 11;
    hinge.mBodies[1] = 12;
    show(hinge);
    OneBodyConstraintTemplate hook;
    hook.mBodies[0] = 11;
    hook.mSettings.mStrength = 5;
    show(hook);
    ShapeVolumeTemplate volume;
    volume.mFlags = ShapeVolumeTemplate::kBlocksWays;
    AddSampleShapes(volume.mShapes);
    show(volume);
}
}
