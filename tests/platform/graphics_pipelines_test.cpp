/*
 * Checks that pipelines compiled in one run can be written to bytes, read after a restart and
 * compiled before the first draw needs them. CountCompiled binds a fixed state and measures by how
 * much the compile counter rises during its callback, so 1 means that the list was usable and 0
 * that it was dropped. Bytes have to be read after the device has started and before
 * PreparePipelines is called.
 */
#include "platform/graphics/pipelines.h"
#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"

namespace Kovra
{
class GraphicsPipelines : public GraphicsTest
{
protected:
    /// Sets up everything for a draw except the draw itself. Returns how many pipelines `work` has compiled.
    template <class Work>
    static u32 CountCompiled(Work &&work)
    {
        static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
                                                      {"Colour", 0, PixelFormat::RGBA8Unorm}};
        const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = 8, .mHeight = 8, .mBind = kBindTarget});
        const Ref<TextureView> target = GraphicsDevice::CreateView(texture, {.mUse = kBindTarget});
        const Ref<VertexLayout> layout = GraphicsDevice::CreateLayout(kElements, 2);
        const Ref<Shader> vertex = GraphicsDevice::CreateShader(Shaders::TriangleVertex);
        const Ref<Shader> pixel = GraphicsDevice::CreateShader(Shaders::TrianglePixel);
        gContext->SetTarget(target);
        gContext->SetLayout(layout, Topology::Triangles);
        gContext->SetShader(ShaderStage::Vertex, vertex);
        gContext->SetShader(ShaderStage::Pixel, pixel);
        const u32 before = GetCompiledPipelineCount();
        work();
        // Unbinds the objects before the references above go out of scope.
        gContext->ClearState();
        return GetCompiledPipelineCount() - before;
    }

    static void Restart()
    {
        GraphicsDevice::Stop();
        ASSERT_TRUE(GraphicsDevice::Start(kValidation));
    }

    static u32 PrepareFrom(const std::vector<u8> &bytes)
    {
        GraphicsDevice::ReadPipelines(bytes);
        return CountCompiled([] { EXPECT_FALSE(GraphicsDevice::PreparePipelines(60'000)); });
    }
};

TEST_F(GraphicsPipelines, AreKnownFromTheRunBefore)
{
    EXPECT_EQ(CountCompiled([] { gContext->PrepareDraws(); }), 1u);
    // Without a buffer the call only returns the size.
    std::vector<u8> bytes(GraphicsDevice::WritePipelines(nullptr, 0));
    ASSERT_EQ(GraphicsDevice::WritePipelines(bytes.data(), static_cast<u32>(bytes.size())), bytes.size());

    Restart();
    GraphicsDevice::ReadPipelines(bytes);
    const auto prepareAndDraw = []
    {
        EXPECT_FALSE(GraphicsDevice::PreparePipelines(60'000));
        const u32 prepared = GetCompiledPipelineCount();
        // The draw has the state of the first run, so the pipeline prepared above must serve it
        // and the counter must stand still.
        gContext->PrepareDraws();
        EXPECT_EQ(GetCompiledPipelineCount(), prepared);
    };
    EXPECT_EQ(CountCompiled(prepareAndDraw), 1u);

    // Whatever happens to the file, the program starts as if it had none.
    for (size_t place = 0; place < bytes.size(); place += 7)
    {
        std::vector<u8> damaged = bytes;
        damaged[place] ^= 0x55;
        const bool isDriverId = place >= 12 && place < 40; // another driver: the list still counts
        Restart();
        EXPECT_EQ(PrepareFrom(damaged), isDriverId ? 1u : 0u) << place;
        // Adds to the step of the loop, which keeps it to 16 places at most, as each one costs a
        // restart.
        place += bytes.size() / 16;
    }
    Restart();
    bytes.resize(bytes.size() / 2);
    EXPECT_EQ(PrepareFrom(bytes), 0u);
}
}
