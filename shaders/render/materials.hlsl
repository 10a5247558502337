// The pixel shaders of materials, from the cheapest on. The last of each kind can do everything.

#include "render/material.hlsli"

// A colour or a picture of it.
[shader("pixel")]
GBuffer PlainMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap);
}

// With relief, as most walls.
[shader("pixel")]
GBuffer BumpyMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap | kNormalMap);
}

// With holes, as leaves.
[shader("pixel")]
GBuffer CutOutMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap | kTransparencyMap);
}

// With relief and highlights. Without holes, so that the card may test the depth before it.
[shader("pixel")]
GBuffer ReliefMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap | kNormalMap | kSpecularMap | kIsModel);
}

[shader("pixel")]
GBuffer CutOutReliefMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap | kNormalMap | kSpecularMap | kTransparencyMap | kIsModel);
}

// Two with relief, as grass that gives way to earth.
[shader("pixel")]
GBuffer MixedMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, kAlbedoMap | kNormalMap | (kAlbedoMap | kNormalMap) << 1 | kHasSecond);
}

[shader("pixel")]
GBuffer SingleMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, ~(kHasSecond | kAllMaps << 1));
}

[shader("pixel")]
GBuffer GeneralMaterialPixel(MaterialInput i)
{
    return WriteMaterial(i, ~0);
}

// A picture that one sees through: mist, a flame.
[shader("pixel")]
float4 VeilMaterialPixel(MaterialInput i) : SV_Target
{
    return WriteTranslucentMaterial(i, kAlbedoMap | kTransparencyMap | kIsBlended | kIsAdditive | kIsSoft);
}

[shader("pixel")]
float4 TranslucentMaterialPixel(MaterialInput i) : SV_Target
{
    return WriteTranslucentMaterial(i, ~(kHasSecond | kAllMaps << 1));
}

[shader("pixel")]
float4 GeneralTranslucentMaterialPixel(MaterialInput i) : SV_Target
{
    return WriteTranslucentMaterial(i, ~0);
}
