#pragma once

// Sets the current view for cameras, cutscenes and the GUI.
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
    f32 mNear = 0;                  // metres; 0: the default
};

/// Each frame: sets the view to the game's camera.
void ApplyCamera(const CameraView &camera);

/// A cutscene's camera. It moves from the start, where the view was before, to its target.
struct ScriptedCamera
{
    CameraView mStart;
    CameraView mTarget;
    f32 mBlendTime = 0; // seconds; 0: jumps to the target
    f32 mElapsed = 0;
    bool mIsFovHorizontal = false;
    f32 mLetterboxAspect = 0; // width / height of the picture between black bars; 0: no bars
};
void ApplyScriptedCamera(const ScriptedCamera &camera);

/// Returns the fractions of the display's width and height that a picture of another aspect ratio covers.
Vector2 FitAspect(f32 displayAspect, f32 letterboxAspect);

/// Sets the distances that a cutscene's camera asks for. Negative: the usual ones.
void ApplyCameraDepthRange(f32 near, f32 far);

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

/// Within a frame: sets the current view to a model's during its lifetime.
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

/// The tuning that the game starts with, from its data. Levels may override it in the view.
extern ViewTuningBlock gViewTuning;

/// Tuning after the changes of the zones around the camera. Null if none changes it.
extern const ViewTuningBlock *gZoneTuning;
/// Tuning of a cutscene, which replaces both. Null if none has its own.
extern const ViewTuningBlock *gSceneTuning;

/// Render pass: copies metering and exposure of gViewTuning to the current view. Bloom stays, unless a zone or a scene
/// changes it.
void ApplyExposureTuning();

/// For the front end: copies all of gViewTuning to the current view.
void ApplyFrontEndTuning();
}
