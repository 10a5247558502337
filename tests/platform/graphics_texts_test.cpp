// The shaders that the game compiles from text while it runs. Each must draw: the compiler accepts some of them without
// giving them a position.

#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"

namespace Kovra
{
namespace
{
// Compiles HLSL texts with GraphicsDevice::CompileShader, draws one triangle with each pair and
// compares two pixels of a 4 by 4 target with the colours in kCases. GraphicsTexts binds vertices,
// textures, samplers and constants once, in the slots that the texts' register clauses name; the
// first test then changes only the shaders from case to case. The second test hands the compiler a
// broken text. COPY_START has to follow a cbuffer that declares g_xMulAddConsts, and leaves main
// open for the next piece of text to return and close.
#define COPY_START                                                                                                     \
    "Texture2D g_xSourceTexture : register(t0);SamplerState g_xFilteredClamp : register(s5);"                          \
    "float4 main( const float4 xVPos : SV_Position ) : SV_Target{   "                                                  \
    "float2 xUV = xVPos.xy * g_xMulAddConsts.xy + g_xMulAddConsts.zw;\t"

// The ids 0, 1 and 2 give the corners (-1,1), (3,1) and (-1,-3): id 1 makes (2,0), times (2,-2) is
// (4,0), plus (-1,1) is (3,1). This one triangle covers the whole target without reading the
// vertex buffer.
constexpr char kFullScreenVertex[] =
    "float4 main( uint id : SV_VertexID ) : SV_Position {\treturn float4( float2((id << 1) & 2, id & 2) * float2(2,-2) "
    "+ float2(-1,1), 0, 1);}";
constexpr char kWhite[] = "float4 main() : SV_Target { return 1.0f; }";
constexpr char kCopy[] = "cbuffer CopyToDestConsts : register( b7 ){   float4 g_xMulAddConsts; };" COPY_START
                         "return g_xSourceTexture.Sample( g_xFilteredClamp, xUV );}";
constexpr char kGammaCopy[] =
    "cbuffer CopyToDestConsts : register( b7 ){   float4 g_xMulAddConsts;    float4 g_xGamma;};" COPY_START
    "return float4(pow(g_xSourceTexture.Sample( g_xFilteredClamp, xUV ).xyz, g_xGamma.x), 1.0f);}";
constexpr char kLine[] =
    "float4 main( const float4 xColour : COLOUR ) : SV_Target{\treturn float4(pow( xColour.rgb, 2.2f ), xColour.a);}";
constexpr char kDepthCopy[] =
    "Texture2D g_xScreenTexture : register(t24);float4 main( const float4 xVPos : SV_Position ) : SV_Target{\treturn "
    "float4(g_xScreenTexture.Load( int3( xVPos.xy, 0 ) ).r,0,0,0);}";
constexpr char kScreenCopy[] =
    "Texture2D g_xScreenTexture : register(t0);float4 main( const float4 xVPos : SV_Position ) : SV_Target{\treturn "
    "g_xScreenTexture.Load( int3( xVPos.xy, 0 ) );}";
// The body is empty, so the position from the vertex buffer has to come out through the inout
// parameter alone. If it got lost, the target would keep its clear colour.
constexpr char kPassOn[] = "void main( inout const float4 xPos : SV_Position ) { }";
constexpr char kPassOnFog[] = "void main( inout const float4 xPos : SV_Position ) {}";
constexpr char kToneMapVertex[] =
    "cbuffer QuarterSizeParams : register(b1) { \tfloat2 m_xUVScale;\tfloat2 m_xUVOffset;} void main( inout float2 xUV "
    ": Texcoords, inout float4 xPos : SV_Position ) {xUV = xUV * m_xUVScale + m_xUVOffset;  }";
constexpr char kBilinearCopy[] =
    "SamplerState g_xBilinear : register(s0);Texture2D g_xTexture : register(t0);float4 main( float2 xUV : Texcoords ) "
    ": SV_Target\t{ return g_xTexture.Sample( g_xBilinear, xUV ); }";
// Adds half of slot 2 to the whole of slot 0. Both slots hold the same texture here, so 0x40
// becomes 0x60, 0x80 becomes 0xC0, and 0xC0 is cut off at 0xFF.
constexpr char kBloomCopy[] =
    "cbuffer BloomParams : register(b2) { \tfloat4 g_xBloomConsts;   float2 g_xUVScale;} SamplerState g_xBilinear : "
    "register(s0);Texture2D g_xTexture : register(t0);Texture2D g_xBloomTexture : register(t2);float4 main( float2 xUV "
    ": Texcoords ) : SV_Target\t{ return g_xTexture.Sample( g_xBilinear, xUV ) * 1.0 + g_xBloomConsts.yyyy * "
    "g_xBloomTexture.Sample( g_xBilinear, xUV ); }";

constexpr u32 kSize = 4;

struct TextCase
{
    const char *mName;
    const char *mVertex; // null: the coloured triangle of the tests
    const char *mPixel;
    u32 mPixelAt12; // 0xRRGGBBAA in column 1, row 2
    // Column 3, row 0. It differs from the other pixel in both column and row, so a full copy that
    // is flipped or has its axes swapped fails.
    u32 mPixelAt30;
};

// The source texture's red is 64 times the column, its green 64 times the row, its blue 128.
constexpr TextCase kCases[] = {
    {"white over the full screen", kFullScreenVertex, kWhite, 0xFFFFFFFF, 0xFFFFFFFF},
    {"copy", kFullScreenVertex, kCopy, 0x408080FF, 0xC00080FF},
    {"copy with gamma 2", kFullScreenVertex, kGammaCopy, 0x104040FF, 0x900040FF},
    {"line", nullptr, kLine, 0x2E2E2E7F, 0x2E2E2E7F},
    {"depth copy", kFullScreenVertex, kDepthCopy, 0x40000000, 0xC0000000},
    {"screen copy", kFullScreenVertex, kScreenCopy, 0x408080FF, 0xC00080FF},
    {"position passed on", kPassOn, kScreenCopy, 0x408080FF, 0xC00080FF},
    {"position passed on, fog", kPassOnFog, kScreenCopy, 0x408080FF, 0xC00080FF},
    {"tone-map vertices with a copy", kToneMapVertex, kBilinearCopy, 0x408080FF, 0xC00080FF},
    {"copy with bloom", kToneMapVertex, kBloomCopy, 0x60C0C0FF, 0xFF00C0FF},
};

struct TextVertex
{
    f32 mPosition[2];
    f32 mUv[2];
    // Red is the lowest byte, alpha the highest: 0x7F757575 is grey 0x75 with alpha 0x7F. kLine
    // raises 0x75 / 255 = 0.459 to the power 2.2, which gives 0.18 or 0x2E, and keeps alpha.
    u32 mColour;
};

class GraphicsTexts : public GraphicsTest
{
protected:
    void SetUp() override
    {
        GraphicsTest::SetUp();
        // A triangle that covers the target, with texture coordinates from 0 to 2 for the tone map to halve.
        static constexpr TextVertex kVertices[] = {
            {{-1, 1}, {0, 0}, 0x7F757575}, {{3, 1}, {4, 0}, 0x7F757575}, {{-1, -3}, {0, 4}, 0x7F757575}};
        static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
                                                      {"Texcoords", 0, PixelFormat::RG32Float},
                                                      {"Colour", 0, PixelFormat::RGBA8Unorm}};
        gContext->SetLayout(Hold(GraphicsDevice::CreateLayout(kElements, 3)), Topology::Triangles);
        gContext->SetVertexBuffer(
            0,
            Hold(GraphicsDevice::CreateBuffer(sizeof(kVertices), kBindVertex, BufferUsage::Immutable, kVertices)),
            sizeof(TextVertex));
        SetInputs();
    }

    void SetInputs()
    {
        u32 texels[kSize * kSize];
        for (u32 i = 0; i < kSize * kSize; ++i)
        {
            // Red is the lowest byte: texel 9, in row 2 and column 1, is 0xFF808040 here and
            // 0x408080FF in the expected colours.
            texels[i] = 0xFF800000 | (i / kSize * 64) << 8 | i % kSize * 64;
        }
        TextureView *source = MakeTexture(kSize, kSize, texels);
        // These are the t registers of the texts, 2 for the bloom texture and 24 for kDepthCopy. A
        // text that reads another register needs its slot added.
        for (const u32 slot : {0, 2, 24})
        {
            gContext->SetTexture(ShaderStage::Pixel, slot, source);
        }
        // Point filtering returns single texels unmixed, so the expected colours can be read off
        // the texture. Column 1 samples at 1.5 * 0.25 = 0.375, the middle of texel 1.
        Sampler *sampler = Hold(GraphicsDevice::CreateSampler({.mFilter = TextureFilter::Point}));
        gContext->SetSampler(ShaderStage::Pixel, 0, sampler);
        gContext->SetSampler(ShaderStage::Pixel, 5, sampler);

        // The first four values scale pixels to texture coordinates by 1/4 without an offset. The
        // fifth is g_xGamma.x: 0x40 is 0.251, squared 0.063, which is 0x10.
        static constexpr f32 kCopyConstants[8] = {1.0f / kSize, 1.0f / kSize, 0, 0, 2, 0, 0, 0};
        static constexpr f32 kToneMapConstants[4] = {0.5f, 0.5f, 0, 0};
        static constexpr f32 kBloomConstants[8] = {0, 0.5f, 0, 0, 1, 1, 0, 0};
        const auto make = [this](const f32 *values, u32 size)
        { return Hold(GraphicsDevice::CreateBuffer(size, kBindConstant, BufferUsage::Default, values)); };
        gContext->SetConstants(ShaderStage::Pixel, 7, make(kCopyConstants, 32));
        gContext->SetConstants(ShaderStage::Vertex, 1, make(kToneMapConstants, 16));
        // The 24 bytes are the float4 and the float2 of BloomParams.
        gContext->SetConstants(ShaderStage::Pixel, 2, make(kBloomConstants, 24));
    }
};

/// How far the channels of two colours are apart at most.
u32 GetDistance(u32 a, u32 b)
{
    u32 distance = 0;
    for (u32 shift = 0; shift < 32; shift += 8)
    {
        // The channels become signed before the subtraction, since an unsigned 0x90 - 0x91 would
        // wrap round to a huge distance instead of 1.
        const i32 difference = static_cast<i32>(a >> shift & 255) - static_cast<i32>(b >> shift & 255);
        distance = std::max(distance, static_cast<u32>(std::abs(difference)));
    }
    return distance;
}
}

TEST_F(GraphicsTexts, EachDrawsWhatItSays)
{
    TextureView *target = MakeTarget(kSize, kSize);
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = kSize, .mHeight = kSize});
    for (const TextCase &test : kCases)
    {
        // No expected colour is near this magenta, so a pair of shaders that draws nothing fails
        // both checks.
        gContext->ClearTarget(target, {1, 0, 1, 1});
        gContext->SetShader(ShaderStage::Vertex,
                            test.mVertex ? Hold(GraphicsDevice::CompileShader(ShaderStage::Vertex, test.mVertex))
                                         : MakeShader(Shaders::TriangleVertex));
        gContext->SetShader(ShaderStage::Pixel, Hold(GraphicsDevice::CompileShader(ShaderStage::Pixel, test.mPixel)));
        gContext->Draw(3);
        const Picture picture = ReadPicture(target->GetTexture());
        ShowPicture(picture, test.mName);
        // A difference of 1 allows for rounding: 0xC0 with gamma 2 comes to 144.6, between 0x90
        // and 0x91.
        EXPECT_LE(GetDistance(picture.At(1, 2), test.mPixelAt12), 1u) << test.mName << std::hex << picture.At(1, 2);
        EXPECT_LE(GetDistance(picture.At(3, 0), test.mPixelAt30), 1u) << test.mName << std::hex << picture.At(3, 0);
    }
}

TEST_F(GraphicsTexts, ABadTextGivesNoShader)
{
    // The capture has to begin before the compiler runs, as its message must name the unknown
    // identifier. The check in between is an EXPECT, so the captured text is fetched even if it
    // fails.
    testing::internal::CaptureStderr();
    EXPECT_EQ(GraphicsDevice::CompileShader(ShaderStage::Pixel, "float4 main() : SV_Target { return g_xNone; }"),
              nullptr);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("g_xNone"), std::string::npos);
}
}
