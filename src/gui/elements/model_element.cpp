#include "gui/elements/model_element.h"

#include "core/streams/maths_io.h"
#include "gui/core/object_records.h"
#include "gui/draw2d/overlay_quad.h"

#include <cmath>

namespace Kovra
{
ModelElementHooks gModelElementHooks;

ModelElement::~ModelElement()
{
    DestroyModel();
}

void ModelElement::DestroyModel()
{
    if (mModel && gModelElementHooks.mDestroy)
    {
        gModelElementHooks.mDestroy(mModel);
    }
    mModel = nullptr;
}

void ModelElement::SetModel(NameHash model, NameHash animation, u32 animationParameter)
{
    if (model != mSettings.mModel || animation != mSettings.mAnimation ||
        animationParameter != mSettings.mAnimationParameter)
    {
        DestroyModel();
        mSettings.mModel = model;
        mSettings.mAnimation = animation;
        mSettings.mAnimationParameter = animationParameter;
    }
}

void ModelElement::SetCut(const Cut &cut)
{
    mCut = cut;
    mCutSeconds = 0;
}

void ModelElement::Update(f32 seconds)
{
    GUIElement::Update(seconds);
    mCutSeconds += seconds;
    if (!mModel && mSettings.mModel != 0 && gModelElementHooks.mCreate)
    {
        mModel = gModelElementHooks.mCreate(*this);
    }
    if (mModel && gModelElementHooks.mUpdate)
    {
        gModelElementHooks.mUpdate(mModel, seconds);
    }
    mSettings.mModelRotation = mSettings.mModelRotation + mSettings.mSpin * seconds;
}

void ModelElement::DrawContent(u32, const Rect &rect)
{
    if (mModel && gModelElementHooks.mDraw)
    {
        FlushOverlayDrawing();
        gModelElementHooks.mDraw(mModel, *this, rect);
    }
}

void ModelElement::CopyFrom(const GUIObject &source)
{
    GUIElement::CopyFrom(source);
    if (&source != this && source.GetGUIObjectType() == GUIType::Model)
    {
        DestroyModel();
        mSettings = static_cast<const ModelElement &>(source).mSettings;
    }
}

void ModelElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    fields(mSettings.mModel);
    fields.If(version >= 1 || mSettings.mModel != 0, mSettings.mAnimation, mSettings.mAnimationParameter);
    fields(mSettings.mFieldOfView, mSettings.mViewScale, mSettings.mCameraPosition, mSettings.mModelRotation);
    fields.If(version >= 5, mSettings.mModelPosition, mSettings.mCameraRotation);
    if (version < 5) // models looked the other way
    {
        fields.Set(mSettings.mModelRotation.y, std::remainder(mSettings.mModelRotation.y + kPi, 2 * kPi));
    }
    fields.If(version >= 2, mSettings.mSpin);
    fields.Unused(version >= 3 ? 1 : 0);
    fields.If(version >= 4, mSettings.mIsOrthographic, mSettings.mIsSquare);
    TransferChildren(fields, *this);
}
}
