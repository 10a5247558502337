/*
 * Picks a convex mesh that covers what a lamp can reach in a view, and draws it so that the
 * lighting shader runs only on pixels near the lamp. ChooseLightVolume settles shape, detail and
 * size, then tests whether the camera is inside. DrawLightVolume takes that result, binds the
 * mesh, and picks the culling, depth and stencil states. Meshes, layout and vertex shaders are
 * shared in sVolumes, so CreateLightVolumes has to run before the first draw.
 */
#include "render/lights/light_volumes.h"

#include "core/maths/scalar.h"
#include "platform/graphics/graphics.h"
#include "render/core/view.h"
#include "render/lights/light_culling.h"
#include "render/lights/lights.h"
#include "shaders/render.h"

#include <cmath>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kLevels = 4;
// Even counts, because MakeRoundMesh halves them. The finest cone has 32 x 16 + 2 = 514 vertices,
// well within 16-bit indices.
constexpr u32 kSegments[kLevels] = {32, 20, 16, 12}; // around the axis; half as many rings

struct VolumeMesh
{
    Ref<GraphicsBuffer> mVertices;
    Ref<GraphicsBuffer> mIndices;
    u32 mIndexCount = 0;
};

struct VolumeResources
{
    VolumeMesh mSpheres[kLevels];
    VolumeMesh mCones[kLevels];
    VolumeMesh mBox;
    VolumeMesh mCorners; // written for each draw
    Ref<VertexLayout> mLayout;
    Ref<Shader> mRoundVertex;
    Ref<Shader> mBoxVertex;
    Ref<Shader> mCornerVertex;
};

// One bit serves as the reference value, the read mask and the mark's write mask, so the other
// stencil bits stay untouched.
constexpr u8 kVolumeStencil = 1;

// Front and back faces get the same stencil operations, because culling already decides which of
// them is drawn. Depth is never written: the scene's depth must survive for the next lamp.
constexpr DepthState MakeVolumeState(CompareTest depth, const StencilFace &stencil, u8 writeMask)
{
    return {.mWrite = false,
            .mCompare = depth,
            .mStencil = true,
            .mReadMask = kVolumeStencil,
            .mWriteMask = writeMask,
            .mFront = stencil,
            .mBack = stencil};
}

// From outside a volume's front is drawn where the scene lies behind it, from inside its back where the scene lies
// before it. With the stencil buffer the back is drawn first in any case, and marks where the scene lies before it.
constexpr DepthState kOutsideState = {.mWrite = false, .mCompare = CompareTest::LessEqual};
constexpr DepthState kInsideState = {.mWrite = false, .mCompare = CompareTest::Greater};
// Both outcomes of the depth test write the bit, one to set it and the other to clear it. A mark
// left by an earlier lamp is thus replaced wherever this back is drawn, without clearing the
// stencil buffer between lamps.
constexpr DepthState kStencilMarkState =
    MakeVolumeState(CompareTest::Greater, {.mDepthFail = StencilOp::Zero, .mPass = StencilOp::Replace}, kVolumeStencil);
// Passes only where the mark is set and the front lies before the scene, which together means that
// the scene is inside. The write mask of 0 keeps this draw from changing marks.
constexpr DepthState kStencilOutsideState =
    MakeVolumeState(CompareTest::LessEqual, {.mCompare = CompareTest::Equal}, 0);
constexpr RasterState kCullFrontState = {.mCull = CullMode::Front};
}

static VolumeResources sVolumes;

static u32 SelectLightVolumeLod(const RenderLight &light, const RenderView &view)
{
    const f32 offset = light.mConeOffset;
    const f32 share = light.Has(RenderLight::LimitCone) && offset > 0 ? std::sqrt(1 - offset * offset) : 1;
    const f32 size = ClampToUnit(LightScreenSize(light, light.mRange * share, view));
    // Subtracting 0.001 keeps the result below kLevels when the size is 0: 3.999 becomes level 3.
    // A size of 0.5 gives 1.9995, so level 1, and a size of 1 gives level 0.
    return static_cast<u32>((1 - size) * (kLevels - 0.001f));
}

/// Metres from the camera to the corners of its near plane.
static f32 GetNearCornerDistance(const RenderView &view)
{
    // At a depth of 1 the corner lies at (horizontal tangent, vertical tangent, 1), and this
    // scales with the near distance. With a near distance of 0.1 and both tangents 1, the result
    // is about 0.173.
    return view.mNear * Length3({view.mHorizontal.mTangent, view.mVertical.mTangent, 1});
}

/// Errs towards true, which costs only time.
static bool IsCameraInLightVolume(const RenderLight &light, const LightVolume &volume, const RenderView &view)
{
    const f32 margin = GetNearCornerDistance(view);
    // Comes before the test for a frustum because BindVolume draws the clip box even for a
    // projected light that has one. The test has to match the shape that is drawn.
    if (light.Has(RenderLight::ClipBox))
    {
        return IsPointInLightBox(light, view.mPosition, margin);
    }
    if (light.Has(RenderLight::Projected))
    {
        return PointInLightFrustum(light, view.mPosition, margin);
    }
    const Vector3 offset = view.mPosition - light.mPosition;
    // Uses the enlarged radius of the mesh, not the light's range. The cone ends at the same
    // radius, so this test serves both round shapes.
    if (Length3(offset) > volume.mRadius + margin)
    {
        return false;
    }
    const f32 along = Dot3(offset, light.GetDirection());
    const f32 aside = Length3(offset - light.GetDirection() * along);
    // Signed distance from the cone's side, positive outside. With a half angle of 45 degrees, 2
    // along and 3 aside give 0.707 x (3 - 2) = 0.707. Behind the tip it is less than the true
    // distance, which errs towards true.
    return volume.mShape == LightVolume::Shape::Sphere ||
           aside * std::cos(volume.mHalfAngle) - along * std::sin(volume.mHalfAngle) <= margin;
}

static LightVolume ChooseRoundVolume(const RenderLight &light, const RenderView &view)
{
    // A cone that is wider than half of space isn't convex, and would light some pixels twice.
    constexpr f32 kLeastConeCosine = 0.01f;
    const u32 level = SelectLightVolumeLod(light, view);
    // The middle of a flat edge lies only this fraction of the radius from the centre. Faces are
    // flat both around the axis and along it, hence the square in the radius: 12 segments give
    // 0.966, and a range of 10 becomes about 10.72.
    const f32 flatness = std::cos(kPi / static_cast<f32>(kSegments[level]));
    LightVolume volume = {.mLevel = level, .mRadius = light.mRange / (flatness * flatness), .mHalfAngle = kPi};
    if (light.Has(RenderLight::LimitCone) && -light.mConeOffset > kLeastConeCosine)
    {
        volume.mShape = LightVolume::Shape::Cone;
        // Divides the tangent by the flatness, so that the middles of the flat sides, not just
        // their edges, reach the light's cone. With 12 segments, 45 degrees become about 46.
        volume.mHalfAngle = std::atan2(std::tan(std::acos(-light.mConeOffset)), flatness);
    }
    return volume;
}

LightVolume ChooseLightVolume(const RenderLight &light, const RenderView &view)
{
    LightVolume volume = light.Has(RenderLight::Projected) ? LightVolume{LightVolume::Shape::Corners}
                         : light.Has(RenderLight::ClipBox) ? LightVolume{LightVolume::Shape::ClipBox}
                                                           : ChooseRoundVolume(light, view);
    // Has to come last, since the test reads the shape, radius and half angle chosen above.
    volume.mHoldsCamera = IsCameraInLightVolume(light, volume, view);
    return volume;
}

/// Returns the number of indices.
static u32 BindMesh(const VolumeMesh &mesh, Shader *vertexShader, Topology topology)
{
    gContext->SetLayout(sVolumes.mLayout, topology);
    gContext->SetVertexBuffer(0, mesh.mVertices, sizeof(Vector3));
    gContext->SetIndexBuffer(mesh.mIndices);
    gContext->SetShader(ShaderStage::Vertex, vertexShader);
    return mesh.mIndexCount;
}

static u32 BindVolume(const RenderLight &light, const LightVolume &volume)
{
    switch (volume.mShape)
    {
    case LightVolume::Shape::Sphere:
        return BindMesh(sVolumes.mSpheres[volume.mLevel], sVolumes.mRoundVertex, Topology::TriangleStrip);
    case LightVolume::Shape::Cone:
        return BindMesh(sVolumes.mCones[volume.mLevel], sVolumes.mRoundVertex, Topology::TriangleStrip);
    case LightVolume::Shape::ClipBox:
        return BindMesh(sVolumes.mBox, sVolumes.mBoxVertex, Topology::Triangles);
    case LightVolume::Shape::Corners:
        break;
    }
    // Only this shape uploads its vertices, already in world space. VolumeCorners holds exactly
    // the eight points that the buffer was created with, so one update replaces them all.
    const VolumeCorners corners = light.Has(RenderLight::ClipBox) ? ClipBoxCorners(light) : light.mFrustumCorners;
    gContext->Update(sVolumes.mCorners.mVertices, &corners, sizeof(corners));
    return BindMesh(sVolumes.mCorners, sVolumes.mCornerVertex, Topology::Triangles);
}

void DrawLightVolume(const RenderLight &light, const LightVolume &volume, Shader *pixelShader)
{
    const u32 indexCount = BindVolume(light, volume);
    const auto draw = [indexCount](const DepthState &depth, const RasterState &raster, Shader *shader)
    {
        gContext->SetDepth(depth, kVolumeStencil);
        gContext->SetRaster(raster);
        gContext->SetShader(ShaderStage::Pixel, shader);
        gContext->DrawIndexed(indexCount);
    };
    if (volume.mHoldsCamera)
    {
        draw(kInsideState, kCullFrontState, pixelShader); // marks would only repeat its own depth test
    }
    else if (gLightingSwitches.mUseStencilBuffer)
    {
        // Without a pixel shader, and with depth writes off, this draw changes nothing but the
        // stencil bit. It has to precede the shaded draw, which reads that bit.
        draw(kStencilMarkState, kCullFrontState, nullptr);
        draw(kStencilOutsideState, {}, pixelShader);
    }
    else
    {
        draw(kOutsideState, {}, pixelShader);
    }
}

// The usage applies to the vertices alone. Indices are immutable even for the corner mesh, because
// its points move but its faces keep their order.
static VolumeMesh MakeMesh(Span<const Vector3> vertices, const std::vector<u16> &indices, BufferUsage usage)
{
    const u32 indexCount = static_cast<u32>(indices.size());
    return {GraphicsDevice::CreateBuffer(vertices.mCount * sizeof(Vector3), kBindVertex, usage, vertices.mData),
            GraphicsDevice::CreateBuffer(indexCount * sizeof(u16), kBindIndex, BufferUsage::Immutable, indices.data()),
            indexCount};
}

/// Vertices are the angle around the axis, the part of the half angle away from it, and the part of the radius. A
/// sphere is a cone that opens all the way: its last ring is its back pole. One strip runs from pole to pole for each
/// segment.
static VolumeMesh MakeRoundMesh(u32 segments, bool isCone)
{
    constexpr u16 kBackPole = 0;
    constexpr u16 kFrontPole = 1;
    const u32 steps = segments / 2;
    // A sphere's ring at the full half angle would shrink to its back pole, so it is left out. A
    // cone needs that ring as its rim, and its back pole is the tip, at radius 0. With 12 segments
    // a cone has 6 rings and 74 vertices, a sphere 5 rings and 62 vertices.
    const u32 rings = isCone ? steps : steps - 1;
    std::vector<Vector3> vertices = {{0, 1, isCone ? 0.0f : 1.0f}, {0, 0, 1}};
    std::vector<u16> indices;
    for (u32 segment = 0; segment < segments; ++segment)
    {
        indices.push_back(kFrontPole);
        for (u32 ring = 0; ring < rings; ++ring)
        {
            vertices.push_back({2 * kPi * f32(segment) / f32(segments), f32(ring + 1) / f32(steps), 1});
            // The remainder joins the last segment to the first: of 12 segments, number 11 takes
            // its neighbours from segment 0. Swapping this line with the next would turn the
            // triangles over, and culling would keep the wrong side.
            indices.push_back(static_cast<u16>(2 + (segment + 1) % segments * rings + ring));
            indices.push_back(static_cast<u16>(2 + segment * rings + ring));
        }
        // Each segment adds 2 x rings + 4 indices, an even number. A strip flips its winding with
        // every triangle, so an odd number would turn the next segment inside out.
        indices.insert(indices.end(), {kBackPole, kBackPole, kFrontPole}); // triangles without area lead back
    }
    return MakeMesh(vertices, indices, BufferUsage::Immutable);
}

static VolumeMesh MakeBoxMesh(BufferUsage usage)
{
    // Indices follow the corner order of MakeVolumeCorners, so one list fits both the unit box and
    // the corners of any frustum or clip box.
    static constexpr u16 kFaces[6][4] = {
        {0, 1, 2, 3}, {7, 6, 5, 4}, {0, 4, 5, 1}, {1, 5, 6, 2}, {2, 6, 7, 3}, {3, 7, 4, 0}};
    std::vector<u16> indices;
    for (const auto &[a, b, c, d] : kFaces)
    {
        indices.insert(indices.end(), {a, b, c, a, c, d});
    }
    return MakeMesh(MakeVolumeCorners({}, {}, {1, 1, -1}, {1, 1, 1}).mPoints, indices, usage);
}

void CreateLightVolumes()
{
    for (u32 level = 0; level < kLevels; ++level)
    {
        sVolumes.mSpheres[level] = MakeRoundMesh(kSegments[level], false);
        sVolumes.mCones[level] = MakeRoundMesh(kSegments[level], true);
    }
    sVolumes.mBox = MakeBoxMesh(BufferUsage::Immutable);
    // The initial unit box is only a placeholder: what matters here is the size of the vertex
    // buffer and the index list.
    sVolumes.mCorners = MakeBoxMesh(BufferUsage::Dynamic);
    const VertexElement element = {"Position", 0, PixelFormat::RGB32Float};
    sVolumes.mLayout = GraphicsDevice::CreateLayout(&element, 1);
    sVolumes.mRoundVertex = GraphicsDevice::CreateShader(Shaders::RoundLightVertex);
    sVolumes.mBoxVertex = GraphicsDevice::CreateShader(Shaders::BoxLightVertex);
    sVolumes.mCornerVertex = GraphicsDevice::CreateShader(Shaders::ProjectedLightVertex);
}

void ReleaseLightVolumes()
{
    // Assigning an empty set drops the references to meshes, layout and shaders, so
    // CreateLightVolumes can fill it again for a new device.
    sVolumes = {};
}
}
