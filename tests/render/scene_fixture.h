#pragma once

#include "core/maths/bounds.h"
#include "render/core/frame_constants.h"
#include "render/core/view_drivers.h"
#include "render/screen/world_shaders.h"
#include "render/sky/sky.h"
#include "render/world/world_geometry.h"
#include "shaders/tests.h"
#include "tests/render/render_fixture.h"

#include <cmath>

namespace Kovra
{
struct TestScene
{
    Ref<GraphicsBuffer> mVertices;
    Ref<Shader> mMaterial;
    Ref<Shader> mToneMap;
    u32 mWaterStart = 0; // the last six vertices
};

inline TestScene sScene;

/// A lit yard with pillars under a sky and water in front, drawn by the frame's regular passes.
class SceneTest : public RenderTest
{
protected:
    void SetUp() override
    {
        InitConsole();
        ResizeWindowToClient(480, 270);
        StartRenderer();
        sScene = {};
        MakeScene();
        sScene.mVertices = GraphicsDevice::CreateBuffer(static_cast<u32>(mVertices.size() * sizeof(WorldVertex)),
                                                        kBindVertex,
                                                        BufferUsage::Immutable,
                                                        mVertices.data());
        sScene.mMaterial = GraphicsDevice::CreateShader(Shaders::SceneMaterialPixel);
        sScene.mToneMap = GraphicsDevice::CreateShader(Shaders::SceneToneMapPixel);
        InsertRenderPassBefore(kPassEnv, 1, DrawYard);
        InsertRenderPassAfter(kPassLateScreen, 3, ToneMap);
        ApplyCamera({.mPosition = {0, -2.2f, -6}, .mOrientation = MatrixFromEulerAngles({-0.12f, 0.1f, 0}), .mFov = 1});
    }

    void TearDown() override
    {
        sScene = {};
        ResetSky();
        RenderTest::TearDown();
    }

    /// Corners run counter-clockwise, seen from outside.
    void AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, u32 colour)
    {
        const Vector3 normal = Normalised(Cross3(side1, side2));
        const auto pack = [](i16(&out)[4], const Vector3 &v)
        {
            for (u32 axis = 0; axis < 3; ++axis)
            {
                out[axis] = static_cast<i16>(std::lround(v[axis] * 32767));
            }
            out[3] = 0;
        };
        static constexpr f32 kCorners[6][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
        for (const auto &[u, v] : kCorners)
        {
            WorldVertex vertex = {corner + side1 * u + side2 * v, colour};
            pack(vertex.mNormal, normal);
            pack(vertex.mTangent, Normalised(side1));
            pack(vertex.mBinormal, Normalised(side2));
            vertex.mUv[0] = u;
            vertex.mUv[1] = v;
            mVertices.push_back(vertex);
        }
    }

    void AddBox(const Vector3 &min, const Vector3 &max, u32 colour)
    {
        const Vector3 size = max - min;
        const Vector3 x = {size.x, 0, 0};
        const Vector3 y = {0, size.y, 0};
        const Vector3 z = {0, 0, size.z};
        AddQuad(min, y, x, colour);
        AddQuad(min, z, y, colour);
        AddQuad(min, x, z, colour);
        AddQuad(max, -x, -y, colour);
        AddQuad(max, -y, -z, colour);
        AddQuad(max, -z, -x, colour);
    }

    static void DrawYard()
    {
        const WorldShaderSet &shaders = GetWorldShaderSet();
        gContext->SetLayout(shaders.mLayout, Topology::Triangles);
        gContext->SetVertexBuffer(0, sScene.mVertices, sizeof(WorldVertex));
        SetWorldColourSlot();
        gContext->SetShader(ShaderStage::Vertex, shaders.mVertex);
        gContext->SetShader(ShaderStage::Pixel, sScene.mMaterial);
        gContext->SetRaster(kWorldRaster);
        gContext->SetDepth();
        gContext->SetBlend(nullptr);
        gContext->Draw(sScene.mWaterStart);
    }

    static void ToneMap()
    {
        SetBlendMode(BlendMode::Off);
        gContext->SetTexture(ShaderStage::Pixel, 0, GetGBufferView(0));
        DrawFullScreenTriangle(sScene.mToneMap);
        gContext->SetTexture(ShaderStage::Pixel, 0, nullptr);
    }

    virtual void MakeScene()
    {
        // The ground, with a pool sunk into it. A higher thing has a smaller y.
        AddQuad({-30, 0, 2}, {60, 0, 0}, {0, 0, 60}, 0xFF3C5A46);
        AddQuad({-30, 0, -8}, {60, 0, 0}, {0, 0, 6}, 0xFF3C5A46);
        AddQuad({-30, 0, -2}, {28, 0, 0}, {0, 0, 4}, 0xFF3C5A46);
        AddQuad({4, 0, -2}, {26, 0, 0}, {0, 0, 4}, 0xFF3C5A46);
        AddQuad({-2, 1, -2}, {6, 0, 0}, {0, 0, 4}, 0xFF80A0C0);
        AddQuad({-2, 0, 2}, {6, 0, 0}, {0, 1, 0}, 0xFF80A0C0);
        AddQuad({-2, 0, -2}, {0, 0, 4}, {0, 1, 0}, 0xFF80A0C0);
        AddQuad({4, 0, 2}, {0, 0, -4}, {0, 1, 0}, 0xFF80A0C0);
        static constexpr u32 kColours[] = {0xFF2030C0, 0xFF20A0D0, 0xFFD0D0D0, 0xFFB06020};
        for (u32 i = 0; i < 8; ++i)
        {
            const f32 z = 3 + static_cast<f32>(i) * 4.5f;
            const f32 height = 2 + static_cast<f32>(i % 3);
            AddBox({-4, -height, z}, {-3, 0, z + 1}, kColours[i % 4]);
            AddBox({4, -height, z}, {5, 0, z + 1}, kColours[(i + 1) % 4]);
        }
        AddBox({0.2f, 0.3f, 0}, {1, 1, 0.8f}, 0xFF2030C0); // under water
        sScene.mWaterStart = GetVertexCount();
        AddQuad({-2, 0.15f, -2}, {6, 0, 0}, {0, 0, 4}, 0xFFFFFFFF);
        SetSkySettings({.mIsOn = true,
                        .mColour = {0.1f, 0.3f, 0.9f},
                        .mHazes = {{.mColour = {0.7f, 0.8f, 1}, .mPower = 4, .mIsOn = true}},
                        .mSuns = {{{8, 6, 3}, {-0.25f, 0.25f, -1}, 400, true}}});
    }

    u32 GetVertexCount() const { return static_cast<u32>(mVertices.size()); }

private:
    std::vector<WorldVertex> mVertices;
};
}
