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
    void Read(Stream &stream, u32 version) override;
    void Write(Stream &stream) const override;
    void CopyFrom(const GUIObject &source) override;

    /// 0: none.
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
        Vector3 mSpin; // of the model, in a second
        bool mIsOrthographic = false;
        bool mIsSquare = false; // whatever the element's shape
    };
    Settings mSettings;

    /// Opens the model as an x-ray does, along the way from one bone to another. Not stored: for whoever shows it.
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
    /// It begins to grow.
    void SetCut(const Cut &cut);
    const Cut &GetCut() const { return mCut; }
    f32 GetCutSeconds() const { return mCutSeconds; }
    void *GetShownModel() const { return mModel; }

private:
    void DestroyModel();

    void *mModel = nullptr; // of the hooks
    Cut mCut;
    f32 mCutSeconds = 0; // since it began
};

/// What the GUI wants from the renderer's models. Their owner sets it; without it models are not shown.
struct ModelElementHooks
{
    /// With its animation. Null while the model isn't there.
    void *(*mCreate)(const ModelElement &element) = nullptr;
    void (*mDestroy)(void *model) = nullptr;
    void (*mUpdate)(void *model, f32 seconds) = nullptr;
    /// Puts the view back. The rectangle is in pixels.
    void (*mDraw)(void *model, const ModelElement &element, const Rect &rect) = nullptr;
};
extern ModelElementHooks gModelElementHooks;

/// Null for objects of other types.
inline ModelElement *AsModel(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Model ? static_cast<ModelElement *>(object) : nullptr;
}
}
