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

void ModelElement::Read(Stream &stream, u32 version)
{
    GUIElement::Read(stream, version);
    mSettings.mModel = ReadStreamU32(stream);
    if (version >= 1 || mSettings.mModel != 0)
    {
        mSettings.mAnimation = ReadStreamU32(stream);
        mSettings.mAnimationParameter = ReadStreamU32(stream);
    }
    mSettings.mFieldOfView = ReadStreamF32(stream);
    mSettings.mViewScale = ReadStreamF32(stream);
    mSettings.mCameraPosition = ReadVector3(stream);
    mSettings.mModelRotation = ReadVector3(stream);
    if (version >= 5)
    {
        mSettings.mModelPosition = ReadVector3(stream);
        mSettings.mCameraRotation = ReadVector3(stream);
    }
    else
    {
        // Models looked the other way.
        mSettings.mModelRotation.y = std::remainder(mSettings.mModelRotation.y + kPi, 2 * kPi);
    }
    if (version >= 2)
    {
        mSettings.mSpin = ReadVector3(stream);
    }
    if (version >= 3)
    {
        ReadStreamBool(stream);
    }
    if (version >= 4)
    {
        mSettings.mIsOrthographic = ReadStreamBool(stream);
        mSettings.mIsSquare = ReadStreamBool(stream);
    }
    ReadChildObjects(stream, *this);
}

void ModelElement::Write(Stream &stream) const
{
    GUIElement::Write(stream);
    WriteStreamU32(stream, mSettings.mModel);
    WriteStreamU32(stream, mSettings.mAnimation);
    WriteStreamU32(stream, mSettings.mAnimationParameter);
    WriteStreamF32(stream, mSettings.mFieldOfView);
    WriteStreamF32(stream, mSettings.mViewScale);
    WriteStreamVector3(stream, mSettings.mCameraPosition);
    WriteStreamVector3(stream, mSettings.mModelRotation);
    WriteStreamVector3(stream, mSettings.mModelPosition);
    WriteStreamVector3(stream, mSettings.mCameraRotation);
    WriteStreamVector3(stream, mSettings.mSpin);
    WriteStreamBool(stream, false); // unused
    WriteStreamBool(stream, mSettings.mIsOrthographic);
    WriteStreamBool(stream, mSettings.mIsSquare);
    WriteChildObjects(stream, *this);
}
}
