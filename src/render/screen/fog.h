#pragma once

// Fog that grows with the distance. A level has it in a "FOG " chunk; zones of the level may change it while the camera
// is inside:
//
//     StartFog();                                  start-up
//     ResetFog();                                  when a world ends
//     CopyFogSettings(gCurrentFog, gLevelFog);     each frame, if there are such zones,
//     BlendCurrentFog(place, weight);              then for each of them
//
// Shaders read its colour and a table of amounts: FogColour and FogAmount in shaders/render/common.hlsli. BuildFogTable
// makes the table of gCurrentFog, after any change that wasn't made by the functions below.
//
// Main thread.

#include "core/maths/curve.h"
#include "core/maths/scalar.h"

namespace Kovra
{
struct ChunkHeader;

struct FogSettings
{
    Vector4 mColour = {1, 1, 1, 0};
    ScaledRange mRange = {25, 250, 1.0f / 225}; // metres, from no fog to the full amount
    f32 mMaxDensity = 1;                        // 0 to 1, the full amount
    f32 mAuxAmount = 1;                         // 0 to 1, only stored and blended
    bool mUseCurve = false;                     // instead of a straight rise
    Vector2 mCurveShape = {0.5f, 0.5f};         // a point that the curve passes: part of the range, amount
    FloatCurve mCurve;
};

extern FogSettings gCurrentFog; // what the frame uses
extern FogSettings gLevelFog;

/// Registers the chunk reader.
void StartFog();

/// Switches fog off and resets the settings.
void ResetFog();

// These change the level's fog, with immediate effect.
void SetFogSwitch(bool isOn); ///< Whether the level has fog at all.
void SetFogColour(const Vector4 &colour);
void SetFogStart(f32 distance);
void SetFogEnd(f32 distance);
void SetFogMaxDensity(f32 density);
void SetFogAuxAmount(f32 amount);
void SetFogUseCurve(bool useCurve);
void SetFogCurveShape(f32 position, f32 value);

/// Blends the current fog towards these settings; t = 1 takes them fully.
void BlendCurrentFog(const FogSettings &settings, f32 t);

void BuildFogTable();

bool IsFogActive();

/// Returns 0 to 1.
f32 FogAmountAt(f32 distance);

/// Builds the curve from the current shape and density. Without it, settings with a curve have no fog up to their end.
void BuildFogCurve(FogSettings &fog);

void CopyFogSettings(FogSettings &to, const FogSettings &from);

/// Blends everything but the curve. The colour is extrapolated if t is above 1.
void LerpFogSettings(FogSettings &to, const FogSettings &from, f32 t);

void TransferFields(RecordFields &fields, const FogSettings &settings);

bool ReadFogChunk(const ChunkHeader &header, Stream &stream);
void WriteFogChunk(Stream &stream, const FogSettings &settings);

/// Render pass, before anything is fogged: uploads gCurrentFog, the switches and the suns.
void FogConstantsPass();

/// Render pass: draws fog over the lit scene, if there is any. The sky has its own haze.
void DrawFogIfActive();
}
