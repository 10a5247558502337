#include "render/draw2d/lines.h"

#include "render/core/states.h"
#include "shaders/render.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct LineVertex
{
    Vector3 mPosition;
    u32 mColour;
    u32 mIsWorld; // the position is one in the world, not on the screen
};
static_assert(sizeof(LineVertex) == 20);

constexpr u32 kMaxVertices = 40000;

struct LineBatch
{
    Ref<GraphicsBuffer> mBuffer;
    Ref<VertexLayout> mLayout;
    Ref<Shader> mVertexShader;
    Ref<Shader> mPixelShader;
    LineVertex *mVertices = nullptr; // null: none yet in this batch
    u32 mCount = 0;
};
}

static LineBatch sLines;

void AddLine(const Vector2 &start, const Vector2 &end, u32 startColour, u32 endColour)
{
    if (sLines.mCount + 2 > kMaxVertices)
    {
        return; // drawing them now would disturb what is being drawn
    }
    if (!sLines.mVertices && gContext && sLines.mBuffer)
    {
        sLines.mVertices = static_cast<LineVertex *>(gContext->MapBuffer(sLines.mBuffer, MapMode::Discard));
    }
    if (sLines.mVertices)
    {
        sLines.mVertices[sLines.mCount++] = {{start.x, start.y, 0}, startColour, 0};
        sLines.mVertices[sLines.mCount++] = {{end.x, end.y, 0}, endColour, 0};
    }
}

void FlushLines()
{
    if (sLines.mCount > 0)
    {
        gContext->SetLayout(sLines.mLayout, Topology::Lines);
        gContext->SetVertexBuffer(0, sLines.mBuffer, sizeof(LineVertex));
        gContext->SetShader(ShaderStage::Vertex, sLines.mVertexShader);
        gContext->SetShader(ShaderStage::Pixel, sLines.mPixelShader);
        gContext->SetRaster(kNoCullingInScissor);
        gContext->SetDepth(kNoDepth);
        SetBlendMode(BlendMode::Alpha);
        gContext->Draw(sLines.mCount);
    }
    sLines.mVertices = nullptr;
    sLines.mCount = 0;
}

void CreateLineBatch()
{
    static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RGB32Float},
                                                  {"COLOUR", 0, PixelFormat::BGRA8Unorm},
                                                  {"ISWORLD", 0, PixelFormat::R32Uint}};
    sLines.mLayout = GraphicsDevice::CreateLayout(kElements, std::size(kElements));
    sLines.mVertexShader = GraphicsDevice::CreateShader(Shaders::LineVertexShader);
    sLines.mPixelShader = GraphicsDevice::CreateShader(Shaders::LinePixel);
    sLines.mBuffer = GraphicsDevice::CreateBuffer(kMaxVertices * sizeof(LineVertex), kBindVertex, BufferUsage::Dynamic);
}

void ReleaseLineBatch()
{
    sLines = {};
}
}
