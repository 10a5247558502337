#pragma once

// Motion blur from the camera's movement. A second camera, which follows the real one with a delay, gives the path of
// each point. "Render.GraphicsOptions.UseMotionBlur" switches it.

#include "render/screen/layers/effect_layer.h"

namespace Kovra
{
class MotionBlurLayer final : public LayerOfKind<MotionBlurLayer, EffectLayerType::MotionBlur, 1>
{
public:
    ~MotionBlurLayer() override;
    void VisitFields(LayerFields &fields) override;
    void Draw(f32 weight) override;

    f32 mBlurAmount = 0.5f; // twentieths of a second by which the second camera is late
    u32 mReserved = 0;
    f32 mDepthCutoffFrom = 1.2f; // metres: what is nearer than both stays sharp
    f32 mDepthCutoffTo = 0.8f;
};

/// Returns true if it was drawn in this frame or the one before. Such pictures need no anti-aliasing.
bool MotionBlurDrawnRecently();

/// Call it after a camera cut, and when the renderer shuts down.
void ResetMotionBlur();
}
