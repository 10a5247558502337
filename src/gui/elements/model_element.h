#pragma once

#include "gui/elements/gui_element.h"

namespace Kovra
{
/// A model in a view of its own, as large as the element.
class ModelElement final : public GUIElement
{
public:
    ModelElement() : GUIElement(GUIType::Model) {}
    ~ModelElement() override;

    void DrawContent(u32 drawMask, const Rect &rect) override;
    void Update(f32 seconds) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// 0 means none.
    void SetModel(NameHash model, NameHash animation, u32 animationParameter);

    /// Angles in radians, about x, y and z.
    struct Settings
    {
        NameHash mModel = 0;
        NameHash mAnimation = 0;
        u32 mAnimationParameter = 1;
        f32 mFieldOfView = 0.654f; // divided by the scale
        f32 mViewScale = 1;
        Vector3 mCameraPosition{0, 0, -1};
        Vector3 mModelRotation{0, kPi, 0};
        Vector3 mModelPosition;
        Vector3 mCameraRotation;
        Vector3 mSpin; // of the model, per second
        bool mIsOrthographic = false;
        bool mIsSquare = false; // whatever the element's shape
    };
    Settings mSettings;

    /// Cuts the model open like an x-ray, along the path from one bone to another. Not stored: set by the code that
    /// shows it.
    struct Cut
    {
        i32 mStartBone = 0;
        i32 mEndBone = 0;
        f32 mRadius = 0; // metres; 0: the model is whole
        f32 mRadiusSeconds = 0;
        f32 mWaySeconds = 0;
        bool mIsSecondCut = false;
        const ModelElement *mInside = nullptr; // its model is seen inside
    };
    /// Sets a new cut, which starts to grow.
    void SetCut(const Cut &cut);
    const Cut &GetCut() const { return mCut; }
    f32 GetCutSeconds() const { return mCutSeconds; }
    void *GetShownModel() const { return mModel; }

private:
    void DestroyModel();

    void *mModel = nullptr; // created by the hooks
    Cut mCut;
    f32 mCutSeconds = 0; // since it began
};

/// Functions that show the renderer's models. Their owner sets them; without them models aren't shown.
struct ModelElementHooks
{
    /// Creates the element's model with its animation. Returns null while the model isn't available.
    void *(*mCreate)(const ModelElement &element) = nullptr;
    void (*mDestroy)(void *model) = nullptr;
    void (*mUpdate)(void *model, f32 seconds) = nullptr;
    /// Draws the model and restores the view. The rectangle is in pixels.
    void (*mDraw)(void *model, const ModelElement &element, const Rect &rect) = nullptr;
};
extern ModelElementHooks gModelElementHooks;

/// Returns null for objects of other types.
inline ModelElement *AsModel(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Model ? static_cast<ModelElement *>(object) : nullptr;
}
}
