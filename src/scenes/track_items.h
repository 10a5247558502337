#pragma once

// Items that the characters of a scene carry: a rifle, a lamp's glow, smoke, a sound. Each sits at a locator of its
// bearer's model from the scene's start to its end.
//
//     auto &rifle = soldier.AddItem<ModelItem>("RightHand");
//     rifle.mModels[0] = scene.mModels.Add("rifle");

#include "core/maths/quaternion.h"
#include "effects/effect_types.h"
#include "render/models/model_attachment.h"
#include "scenes/scene_fields.h"
#include "scenes/scene_objects.h"
#include "world/state_words.h"

namespace Kovra
{
struct Corona;
class ObjectAttachment;

class CutsceneTrackItem
{
public:
    enum Flag : u32
    {
        StartsActive = 0x1, // else it is missing for the whole scene
        HasOffset = 0x2,
    };

    explicit CutsceneTrackItem(CutsceneCharacter &owner) : mOwner(owner) {}
    virtual ~CutsceneTrackItem() = default;
    CutsceneTrackItem(const CutsceneTrackItem &) = delete;
    CutsceneTrackItem &operator=(const CutsceneTrackItem &) = delete;

    virtual u32 GetType() const = 0;
    virtual void Begin();
    virtual void End() { SetActive(false); }
    /// Called each frame after its bearer has moved.
    virtual void Step() {}
    virtual void TransferFields(SceneFields &fields) const;

    DynamicString mLocator;
    u32 mFlags = StartsActive;
    Quaternion mOffsetRotation;
    Vector3 mOffset;

protected:
    void SetActive(bool isActive);
    virtual void OnActiveChanged() = 0;
    /// Finds its position in the world. Returns false if its bearer has no such locator.
    bool FindPlace(ModelPlace &outPlace) const;
    /// Returns null if he has no model.
    ModelInstance *GetBearer() const;
    bool Attach(ModelAttachment &attachment);

    CutsceneCharacter &mOwner;
    bool mIsActive = false;
};

template <u32 kType>
class ItemOfType : public CutsceneTrackItem
{
public:
    using CutsceneTrackItem::CutsceneTrackItem;
    u32 GetType() const final { return kType; }
};

/// Carries a model.
class ModelItem final : public ItemOfType<0>
{
public:
    using ItemOfType::ItemOfType;
    void TransferFields(SceneFields &fields) const override;

    i32 mModels[3] = {SceneNames::kNone, SceneNames::kNone, SceneNames::kNone}; // its parts, in the scene's list
    i32 mClip = SceneNames::kNone;

protected:
    void OnActiveChanged() override;

private:
    InstanceAttachment *mCarried = nullptr;
};

/// Makes another object of the scene follow its bearer.
class FollowerItem final : public ItemOfType<2>
{
public:
    using ItemOfType::ItemOfType;
    void Begin() override;
    void Step() override;
    void TransferFields(SceneFields &fields) const override;

    DynamicString mFollowerName;

protected:
    void OnActiveChanged() override;

private:
    CutsceneSceneObject *mFollower = nullptr;
};

/// Makes a sound, an effect or a light of the level follow its bearer. It is switched on only while it does.
class CutsceneEntityItem final : public ItemOfType<3>
{
public:
    using ItemOfType::ItemOfType;
    void Begin() override;
    void Step() override;
    void TransferFields(SceneFields &fields) const override;

    EntityId mEntity = kNoEntity;

protected:
    void OnActiveChanged() override;

private:
    void FindClass();
    void FollowEntityBone();

    u16 mClass = 0; // of the entity; 0: there is none
    bool mHasMoved = false;
};

/// The glow of a lamp.
class GlowItem final : public ItemOfType<4>
{
public:
    using ItemOfType::ItemOfType;
    void Step() override;
    void TransferFields(SceneFields &fields) const override;

    Vector3 mColour{0.5f, 0.5f, 0.5f};
    f32 mSize = 0.25f; // metres
    u32 mGlowFlags = 1;
    u32 mTexture = ~0u; // key; without one there is nothing to see

protected:
    void OnActiveChanged() override;

private:
    Corona *mCorona = nullptr;
};

class EffectItem final : public ItemOfType<5>
{
public:
    using ItemOfType::ItemOfType;
    void Step() override;
    void End() override;
    void TransferFields(SceneFields &fields) const override;

    NameHash mEffectName = 0;

protected:
    void OnActiveChanged() override;

private:
    EffectHandle mEffect = kNoEffect;
};

class CarriedSoundItem final : public ItemOfType<6>
{
public:
    enum SoundFlag : u32
    {
        HasRange = 0x1,
        PlaysAgain = 0x2, // whenever the view comes back into its range
        IsAtView = 0x4,
    };

    using ItemOfType::ItemOfType;
    void Step() override;
    void TransferFields(SceneFields &fields) const override;

    NameHash mEvent = 0;
    f32 mRange = 0; // metres
    u32 mSoundFlags = 0;

protected:
    void OnActiveChanged() override;

private:
    i32 mSound = -1;
    bool mHasPlayed = false;
};

/// Carries a world object, such as a lamp with its light.
class ObjectItem final : public ItemOfType<7>
{
public:
    using ItemOfType::ItemOfType;
    void TransferFields(SceneFields &fields) const override;

    NameHash mTemplate = 0;
    StateWords mWords{.mWords = {kStateOn}};

protected:
    void OnActiveChanged() override;

private:
    ObjectAttachment *mWorn = nullptr;
};

/// Returns null for an unknown type.
CutsceneTrackItem *CreateTrackItem(u32 type, CutsceneCharacter &owner);

// Entities of the level that scenes move, on this machine: sound controllers, effects and lights.
void SwitchCutsceneEntity(EntityId id, u16 classId, bool isOn);
/// isFirst: jumps there. Returns false for other classes.
bool MoveCutsceneEntity(EntityId id, u16 classId, const Vector3 &position, const Matrix3 &orientation, bool isFirst);
}
