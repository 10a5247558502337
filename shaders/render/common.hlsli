// For all shaders of the renderer: shared.hlsli and the samplers that are always bound.

#include "shared.hlsli"

SamplerState g_xPointWrap : register(s0);
SamplerState g_xPointClamp : register(s1);
SamplerState g_xTrilinearWrap : register(s2);
SamplerState g_xTrilinearClamp : register(s3);
SamplerState g_xFilteredWrap : register(s4);
SamplerState g_xFilteredClamp : register(s5);
SamplerState g_xMagPointWrap : register(s6);
SamplerState g_xMagPointClamp : register(s7);
