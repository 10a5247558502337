#include "render/models/model_views.h"

#include "gui/elements/model_element.h"
#include "render/core/frame_constants.h"
#include "render/core/targets.h"
#include "render/core/view.h"
#include "render/models/model_groups.h"
#include "render/models/xray_cutaway.h"

#include <algorithm>

namespace Kovra
{
static Ref<TextureView> sDepth; // as large as the picture

/// A bright light from the upper left, a weak one from the other side.
static constexpr AmbientLight kShowcase = {
    {-0.24f, -0.3f, -0.24f, 0.5f}, {-0.22f, -0.3f, -0.22f, 0.49f}, {-0.17f, -0.3f, -0.2f, 0.5f}};

static void *CreateElementModel(const ModelElement &element)
{
    const ModelElement::Settings &settings = element.mSettings;
    if (!FindModelResource(settings.mModel))
    {
        return nullptr;
    }
    auto *model = new ModelInstance(settings.mModel);
    if (settings.mAnimation)
    {
        AnimationClipPlayer *player = AddAnimationPlayerAutoId(model->GetAnimationTree(),
                                                               AnimationNode::Active | AnimationNode::Loop,
                                                               settings.mAnimationParameter,
                                                               settings.mAnimation,
                                                               nullptr);
        if (player)
        {
            player->RequestPlay();
        }
    }
    return model;
}

static void DestroyElementModel(void *model)
{
    delete static_cast<ModelInstance *>(model);
}

static void UpdateElementModel(void *model, f32 seconds)
{
    static_cast<ModelInstance *>(model)->GetModelPose(seconds, false);
}

static TextureView *GetViewDepth(const TextureDesc &picture)
{
    const TextureDesc *desc = sDepth ? &sDepth->GetTexture()->GetDesc() : nullptr;
    if (!desc || desc->mWidth != picture.mWidth || desc->mHeight != picture.mHeight)
    {
        const Ref<Texture> texture = GraphicsDevice::CreateTexture(
            {.mWidth = picture.mWidth, .mHeight = picture.mHeight, .mFormat = PixelFormat::D24S8, .mBind = kBindDepth});
        sDepth = texture ? GraphicsDevice::CreateView(texture, {.mUse = kBindDepth}) : nullptr;
    }
    return sDepth;
}

/// Simulates an orthographic view with a camera that is very far away.
static RenderView MakeElementView(const ModelElement::Settings &settings, f32 aspect)
{
    constexpr f32 kFarAway = 40;
    const f32 fov = settings.mFieldOfView / std::max(settings.mViewScale, 0.01f);
    const f32 distance = settings.mIsOrthographic ? kFarAway : 1;
    RenderView view;
    view.SetViewRotation(MatrixFromEulerAngles(settings.mCameraRotation));
    const f32 toModel = Length3(settings.mModelPosition - settings.mCameraPosition);
    view.SetPosition(settings.mCameraPosition - view.mOrientation.GetForward() * (toModel * (distance - 1)));
    view.SetVerticalFov(std::clamp(fov / distance, 0.001f, 3.0f), aspect / GetDisplayAspect());
    view.mNear = std::max(0.05f * distance, toModel * (distance - 1) * 0.9f);
    view.mFar = toModel * distance + 100;
    view.mLodFactor = 0; // in full detail
    return view;
}

/// Returns false if the rectangle is completely outside the picture.
static bool SetElementViewport(const Rect &rect, const TextureDesc &picture)
{
    const Viewport viewport = {.mX = rect.mMin.x,
                               .mY = rect.mMin.y,
                               .mWidth = rect.mMax.x - rect.mMin.x,
                               .mHeight = rect.mMax.y - rect.mMin.y};
    const bool isSeen = viewport.mWidth >= 1 && viewport.mHeight >= 1 && rect.mMax.x > 0 && rect.mMax.y > 0 &&
                        rect.mMin.x < static_cast<f32>(picture.mWidth) &&
                        rect.mMin.y < static_cast<f32>(picture.mHeight);
    if (isSeen)
    {
        gContext->SetViewport(viewport);
    }
    return isSeen;
}

static void DrawElementCut(ModelInstance &instance, const ModelElement &element)
{
    const ModelElement::Cut &cut = element.GetCut();
    EffectHandleObject *handle = cut.mRadius > 0 ? CreateEffectHandleObject(EffectHandleObject::kXRay) : nullptr;
    if (!handle)
    {
        return;
    }
    auto &xray = static_cast<XRayCutaway &>(*handle);
    xray.mFirstRadius = 0;
    xray.SetSecondCutRadius(0);
    xray.mInnerModel = cut.mInside ? static_cast<ModelInstance *>(cut.mInside->GetShownModel()) : nullptr;
    const GrowingCut growing = {.mStartBone = cut.mStartBone,
                                .mEndBone = cut.mEndBone,
                                .mRadius = cut.mRadius,
                                .mRadiusSeconds = cut.mRadiusSeconds,
                                .mWaySeconds = cut.mWaySeconds,
                                .mIsSecondCut = cut.mIsSecondCut};
    if (GrowCut(xray, growing, instance, element.GetCutSeconds()))
    {
        DrawXRayCuts(xray, instance);
    }
    delete handle;
}

static void DrawElementModel(void *model, const ModelElement &element, const Rect &rect)
{
    auto &instance = *static_cast<ModelInstance *>(model);
    TextureView *target = gContext ? gContext->GetTarget(0) : nullptr;
    TextureView *depth = target ? GetViewDepth(target->GetTexture()->GetDesc()) : nullptr;
    if (!depth || !instance.GetPart(0))
    {
        return;
    }
    const TargetScope targets;
    gContext->SetTarget(target, depth);
    if (!SetElementViewport(rect, target->GetTexture()->GetDesc()))
    {
        return;
    }
    gContext->ClearDepth(depth, 1, 0);
    const ModelElement::Settings &settings = element.mSettings;
    const f32 aspect = settings.mIsSquare ? 1 : (rect.mMax.x - rect.mMin.x) / (rect.mMax.y - rect.mMin.y);
    const RenderView before = GetCurrentView();
    SetCurrentView(MakeElementView(settings, aspect));
    UpdateFrameConstants();
    instance.SetModelTransform(settings.mModelPosition, MatrixFromEulerAngles(settings.mModelRotation));
    DrawModelInLight(instance, kShowcase);
    DrawElementCut(instance, element);
    SetCurrentView(before);
    UpdateFrameConstants();
}

void StartModelViews()
{
    gModelElementHooks = {.mCreate = CreateElementModel,
                          .mDestroy = DestroyElementModel,
                          .mUpdate = UpdateElementModel,
                          .mDraw = DrawElementModel};
}

void ReleaseModelViewResources()
{
    sDepth = nullptr;
}
}
