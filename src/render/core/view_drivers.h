#pragma once

// How cameras, cutscenes and the GUI set the current view.
//
// Main thread.

#include "platform/graphics/graphics.h"
#include "render/core/view.h"

namespace Kovra
{
struct CameraView
{
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mFov = kDefaultVerticalFov; // radians
    f32 mNear = 0;                  // metres; 0: as always
};

/// Each frame: what the player sees through the game's camera.
void ApplyCamera(const CameraView &camera);

/// A cutscene's camera. It comes to its target from where the view was before.
struct ScriptedCamera
{
    CameraView mStart;
    CameraView mTarget;
    f32 mBlendTime = 0; // seconds; 0: at the target at once
    f32 mElapsed = 0;
    bool mIsFovHorizontal = false;
    f32 mLetterboxAspect = 0; // of the picture between black bars, width / height; 0: without bars
};
void ApplyScriptedCamera(const ScriptedCamera &camera);

/// The parts of the display's width and height that a picture of another shape covers.
Vector2 FitAspect(f32 displayAspect, f32 letterboxAspect);

/// What the view had before a camera changed it.
struct CameraDepthRange
{
    f32 mNear = -1;
    f32 mFar = -1;
};

/// Negative distances bring back those from before.
void ApplyCameraDepthRange(CameraDepthRange &before, f32 near, f32 far);

/// A model that is drawn into a rectangle of the picture, seen by a camera of its own.
struct ModelView
{
    Rect mRectangle; // fractions of the picture
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mFov = kDefaultVerticalFov;
    bool mIsFovVertical = true;
    bool mHasDisplayAspect = false; // the model is squeezed into the rectangle as the whole picture would be
};

/// Within a frame: the view of a model while this lives.
class ModelViewScope
{
public:
    explicit ModelViewScope(const ModelView &view);
    ~ModelViewScope();
    ModelViewScope(const ModelViewScope &) = delete;
    ModelViewScope &operator=(const ModelViewScope &) = delete;

private:
    RenderView mBefore;
    Viewport mViewport;
};

/// The tuning that the game starts with, from its data. Levels may change that of the view.
extern ViewTuningBlock gViewTuning;

/// What the zones around the camera make of it. Null: there are none that change it.
extern const ViewTuningBlock *gZoneTuning;

/// A pass: brings metering and exposure of gViewTuning to the current view. Bloom stays, unless a zone changes it.
void ApplyExposureTuning();

/// The front end: all of it.
void ApplyFrontEndTuning();
}
