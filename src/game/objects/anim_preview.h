#pragma once

// Shows a model's clips to animators. The fly camera's keys choose the clip.
//
//     AnimPreviewObject preview(id);
//     preview.mContent.mParts.GrowAndAppend(HashName("soldier"));
//     preview.mContent.mClips.GrowAndAppend(DynamicString("soldier_sits"));
//     WriteEntityChunk(preview, 0, file);

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/quaternion.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
class ModelInstance;

struct AnimPreviewContent
{
    DynamicArray<u32> mParts; // of the model
    DynamicArray<DynamicString> mClips;
    Vector3 mPosition;
    Quaternion mRotation;
};

class AnimPreviewObject : public BaseEntity
{
public:
    static constexpr u16 kClass = 15;

    explicit AnimPreviewObject(EntityId id);

    bool IsSaved() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    AnimPreviewContent mContent;
};

/// Client half. Each machine reads it from the level itself.
class AnimPreviewClient : public PlacedClientObject
{
public:
    explicit AnimPreviewClient(EntityId id);
    ~AnimPreviewClient() override;

    /// Returns the centre of its model.
    Vector3 GetCentre() const;
    /// Plays the next clip or the previous one. step: 1 or -1.
    void StepClip(i32 step);
    /// Returns null if there is no clip.
    const char *GetClip() const
    {
        return mClip < mContent.mClips.GetCount() ? mContent.mClips[mClip].GetText() : nullptr;
    }

    void Read(Stream &stream) override;
    void Update() override;
    void UpdatePose() override;
    bool PrepareDraw() override { return IsDrawn(); }
    bool IsDrawn() const override { return mModel && !IsHidden(); }
    void RequestTextures() override;
    void GetBounds(Bounds &outBounds) const override;

    bool mIsHeld = false; // the clip is paused

private:
    void PlayClip();
    /// Render pass: names the clip of the nearest preview above its model.
    static void ShowNearestClip();

    AnimPreviewContent mContent;
    ModelInstance *mModel = nullptr;
    u32 mClip = 0;
    u32 mPlayer = 0; // node of its animation; 0: none
};

/// Start-up: lets the fly camera control previews.
void StartAnimPreviews();
}
