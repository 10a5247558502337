#pragma once

// The picture smears where the camera's movement takes it. A camera that follows the real one a little late gives the
// way that each point has gone. "Render.GraphicsOptions.UseMotionBlur" switches it.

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

/// In this frame or in the one before. Such pictures need no smoother edges.
bool MotionBlurDrawnRecently();

/// After a jump that isn't a movement, and when the renderer ends.
void ResetMotionBlur();
}
