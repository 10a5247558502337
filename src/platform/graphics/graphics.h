#pragma once

// The graphics layer: one device, one immediate context with loose state, one swap chain.
//
//   GraphicsDevice::Start(validation, window) once, main thread
//   SwapChain::Start(window, width, height)   main thread; a null window gives a picture without a screen
//   GraphicsDevice::CreateTexture(...)        any thread, never waits for the render lock, null on failure
//   gContext->SetTargets(...) ... Draw(...)   only while holding the render lock
//   SwapChain::Present(...)                   main thread, holding the render lock; ends the frame
//   GraphicsDevice::Stop()                    main thread, after everything was released
//
// State that was set stays until it is set again, across frames too, and the context keeps a reference to what is
// bound. Each draw sees buffers as they were at its moment, however often they are rewritten in a frame.
//
// A texture that becomes a target leaves every texture slot, and binding it as texture meanwhile leaves the slot empty.
// Empty slots read as zero. Targets that the pixel shader doesn't write keep their contents; without a pixel shader all
// of them do.
//
// Clip space has x to the right and y up, depth runs from 0 (near) to 1 (far). Pixels and texture rows count downwards.
// Shaders are HLSL, see shaders/README.md.

#include "core/types.h"

#include <utility>

namespace Kovra
{
/// Texture files store these values.
enum class PixelFormat : u32
{
    Unknown = 0,
    RGBA32Float = 2,
    RGB32Float = 6, // vertices only
    RGBA16Float = 10,
    RGBA16Unorm = 11,
    RGBA16Snorm = 13,
    RG32Float = 16,
    RGB10A2Unorm = 24,
    RGBA8Typeless = 27, // views say which of the next two they read and write
    RGBA8Unorm = 28,
    RGBA8Srgb = 29,
    RGBA8Uint = 30,
    RG16Float = 34,
    RG16Unorm = 35,
    R32Typeless = 39, // D32Float as depth, R32Float as texture
    D32Float = 40,
    R32Float = 41,
    R32Uint = 42,
    D24S8Typeless = 44, // D24S8 as depth, D24Read as texture
    D24S8 = 45,
    D24Read = 46,
    RG8Unorm = 49,
    R16Float = 54,
    D16Unorm = 55,
    R16Unorm = 56,
    R8Typeless = 60,
    R8Unorm = 61,
    R8Uint = 62,
    A8Unorm = 65,
    BC1 = 71,
    BC1Srgb = 72,
    BC2 = 74,
    BC2Srgb = 75,
    BC3 = 77,
    BC3Srgb = 78,
    BC4 = 80,
    BC4Snorm = 81,
    BC5 = 83,
    BC5Snorm = 84,
    B5G6R5Unorm = 85,
    B5G5R5A1Unorm = 86,
    BGRA8Unorm = 87,
    BGRX8Unorm = 88,
    BGRA8Srgb = 91,
    BC6HUnsigned = 95,
    BC6HSigned = 96,
    BC7 = 98,
    BC7Srgb = 99,
};

enum class BufferUsage : u8
{
    Immutable, // written once, at creation
    Default,   // Update
    Dynamic,   // MapBuffer or Update
};

enum class MapMode : u8
{
    Discard,     // fresh memory, draws before it keep the old contents
    NoOverwrite, // the caller promises not to touch what a draw still reads, see GraphicsContext::MapBuffer
};

enum class Topology : u8
{
    Triangles,
    TriangleStrip,
    Lines,
};

enum class ShaderStage : u8
{
    Vertex,
    Pixel,
    Compute,
};

/// What a buffer, a texture or a view is used for.
enum BindFlags : u32
{
    kBindVertex = 1,
    kBindIndex = 2, // 16-bit indices
    kBindConstant = 4,
    kBindTexture = 8,
    kBindTarget = 16,
    kBindDepth = 32,
    kBindUnordered = 64, // written by compute shaders
};

inline constexpr u32 kMaxTargets = 4;
inline constexpr u32 kMaxVertexSlots = 4;
inline constexpr u32 kMaxConstantSlots = 16; // b0 to b15
inline constexpr u32 kMaxTextureSlots = 32;  // t0 to t31
inline constexpr u32 kMaxSamplerSlots = 16;  // s0 to s15
inline constexpr u32 kMaxUnorderedSlots = 4; // u0 to u3

/// Base of everything that the device creates. Who wants to keep one holds a Ref; plain pointers are borrowed.
class GraphicsObject
{
public:
    GraphicsObject(const GraphicsObject &) = delete;
    GraphicsObject &operator=(const GraphicsObject &) = delete;

    /// Any thread.
    void AddReference();

    /// Any thread. The memory lives on until the frames that use it are done.
    void Release();

protected:
    GraphicsObject();
    virtual ~GraphicsObject();

private:
    friend struct ObjectList;
    /// Gives back what belongs to the device; the object itself may outlive it.
    virtual void FreeDeviceParts() = 0;
    virtual const char *GetKindName() const = 0;

    u32 mReferences = 1;
    GraphicsObject *mPrevious = nullptr;
    GraphicsObject *mNext = nullptr;
    u64 mLastUse = 0;
};

/// Holds one reference. Null on a failed creation.
template <class T>
class Ref
{
public:
    Ref() = default;
    /// A further reference beside the ones that there are.
    Ref(T *object) : mObject(object)
    {
        if (mObject)
        {
            mObject->AddReference();
        }
    }
    Ref(const Ref &other) : Ref(other.mObject) {}
    Ref(Ref &&other) noexcept : mObject(std::exchange(other.mObject, nullptr)) {}
    Ref &operator=(Ref other) noexcept
    {
        std::swap(mObject, other.mObject);
        return *this;
    }
    ~Ref()
    {
        if (mObject)
        {
            mObject->Release();
        }
    }

    /// Takes over the reference that an object starts with.
    static Ref Adopt(T *created)
    {
        Ref ref;
        ref.mObject = created;
        return ref;
    }

    T *Get() const { return mObject; }
    T *operator->() const { return mObject; }
    operator T *() const & { return mObject; }
    operator T *() const && = delete; // nobody would hold the object any more
    explicit operator bool() const { return mObject != nullptr; }
    friend bool operator==(const Ref &ref, std::nullptr_t) { return ref.mObject == nullptr; }

private:
    T *mObject = nullptr;
};

class GraphicsBuffer : public GraphicsObject
{
public:
    /// Bytes; constant buffers are rounded up to a multiple of 16.
    u32 GetSize() const { return mSize; }

protected:
    u32 mSize = 0;
};

struct TextureDesc
{
    u32 mWidth = 1;
    u32 mHeight = 1;
    u32 mDepth = 1;
    u32 mLayers = 1;
    u32 mMips = 1;
    PixelFormat mFormat = PixelFormat::RGBA8Unorm;
    u32 mBind = kBindTexture;
    u8 mDimension = 2;  // 1, 2 or 3
    bool mCube = false; // six layers
};

class Texture : public GraphicsObject
{
public:
    const TextureDesc &GetDesc() const { return mDesc; }

protected:
    TextureDesc mDesc;
};

struct PixelData
{
    const void *mData = nullptr;
    u32 mRowPitch = 0;   // bytes from row to row (of blocks in compressed formats)
    u32 mSlicePitch = 0; // 3D textures; 0: row pitch x rows
};

struct TextureViewDesc
{
    u32 mUse = kBindTexture;                    // one of them, but for buffers'
    PixelFormat mFormat = PixelFormat::Unknown; // Unknown: the texture's own
    u32 mFirstLayer = 0;
    u32 mLayers = 0;             // 0: all from the first on; targets and depth have one
    bool mReadOnlyDepth = false; // the texture may be read meanwhile, and stencil written
};

class TextureView : public GraphicsObject
{
public:
    Texture *GetTexture() const { return mTexture; }
    const TextureViewDesc &GetDesc() const { return mDesc; }

protected:
    Ref<Texture> mTexture;
    TextureViewDesc mDesc;
};

/// A compiled shader. Those of the shaders folder are constants in the headers made from it.
struct ShaderCode
{
    const u32 *mWords = nullptr;
    u32 mCount = 0;
};

class Shader : public GraphicsObject
{
public:
    ShaderStage GetStage() const { return mStage; }

protected:
    ShaderStage mStage = ShaderStage::Vertex;
};

/// One input of a vertex shader. Elements of a slot follow each other without gaps. Components that the format lacks
/// read (0, 0, 0, 1).
struct VertexElement
{
    const char *mSemantic; // letter case doesn't count
    u32 mIndex = 0;
    PixelFormat mFormat = PixelFormat::Unknown;
    u32 mSlot = 0;
    bool mPerInstance = false;
};

class VertexLayout : public GraphicsObject
{
};

enum class BlendFactor : u8
{
    Zero,
    One,
    SrcAlpha,
    InvSrcAlpha,
    SrcColour,
    InvSrcColour,
    DestColour,
    InvDestColour,
    DestAlpha,
    InvDestAlpha,
};

struct BlendTarget
{
    bool mOn = false;
    BlendFactor mSource = BlendFactor::One;
    BlendFactor mDest = BlendFactor::Zero;
    BlendFactor mSourceAlpha = BlendFactor::One;
    BlendFactor mDestAlpha = BlendFactor::Zero;
    bool mMinimum = false; // keeps the smaller value instead of adding
    u8 mMask = 15;         // 1 red, 2 green, 4 blue, 8 alpha
};

struct BlendDesc
{
    bool mIndependent = false; // off: target 0's values hold for all
    BlendTarget mTargets[kMaxTargets];
};

class BlendState : public GraphicsObject
{
};

enum class CompareTest : u8
{
    Never,
    Less,
    Equal,
    LessEqual,
    Greater,
    NotEqual,
    GreaterEqual,
    Always,
};

enum class StencilOp : u8
{
    Keep,
    Zero,
    Replace,
};

struct StencilFace
{
    StencilOp mFail = StencilOp::Keep;
    StencilOp mDepthFail = StencilOp::Keep;
    StencilOp mPass = StencilOp::Keep;
    CompareTest mCompare = CompareTest::Always;
};

/// Plain values, nothing to create. The defaults are what a context starts with.
struct DepthState
{
    bool mTest = true;
    bool mWrite = true;
    CompareTest mCompare = CompareTest::Less;
    bool mStencil = false;
    u8 mReadMask = 255;
    u8 mWriteMask = 255;
    StencilFace mFront;
    StencilFace mBack;
};

enum class CullMode : u8
{
    None,
    Front,
    Back,
};

struct RasterState
{
    CullMode mCull = CullMode::Back;
    bool mFrontCounterClockwise = false;
    bool mWireframe = false;
    bool mScissor = false;
    i32 mBias = 0;
    f32 mSlopeBias = 0;
};

struct ScissorRect
{
    i32 mX = 0;
    i32 mY = 0;
    i32 mWidth = 0;
    i32 mHeight = 0;
};

struct Viewport
{
    f32 mX = 0;
    f32 mY = 0;
    f32 mWidth = 0;
    f32 mHeight = 0;
    f32 mMinDepth = 0;
    f32 mMaxDepth = 1;
};

enum class TextureFilter : u8
{
    Point,
    Linear,
    MagPoint, // linear, but enlarged texels keep their edges
    Anisotropic,
};

enum class TextureAddress : u8
{
    Clamp,
    Wrap,
    Border, // opaque white
};

/// One for all directions, or one for each.
struct TextureAddresses
{
    constexpr TextureAddresses(TextureAddress all) : mU(all), mV(all), mW(all) {}
    constexpr TextureAddresses(TextureAddress u, TextureAddress v, TextureAddress w = TextureAddress::Clamp)
        : mU(u), mV(v), mW(w)
    {
    }

    TextureAddress mU, mV, mW;
};

struct SamplerDesc
{
    TextureFilter mFilter = TextureFilter::Linear;
    TextureAddresses mAddress = TextureAddress::Clamp;
    CompareTest mCompare = CompareTest::Never; // anything else makes it a comparison sampler
    u32 mAnisotropy = 1;                       // 1 to 16, for Anisotropic
};

class Sampler : public GraphicsObject
{
};

/// Tells when the processor of the graphics card has passed a point of the command stream.
class EventQuery : public GraphicsObject
{
};

/// Creation: any thread, never the render lock, null on failure.
namespace GraphicsDevice
{
/// Main thread. False when this machine can't draw: GetFailure says why. `validation` is for debug runs and tests. Of
/// several graphics cards, one is taken that can show pictures in this SDL_Window.
[[nodiscard]] bool Start(bool validation, void *sdlWindow = nullptr);

/// Main thread. Returns after the last frame is done.
void Stop();

/// Why Start failed: "The graphics driver lacks ...", else "".
const char *GetFailure();

/// Any thread. The graphics card has hung, was taken out or has refused commands, and won't come back. All calls stay
/// safe and none waits, but nothing is drawn any more.
bool IsLost();

/// Objects that nobody has released yet. 0 after Stop if nothing leaked; Stop names what is left.
u32 GetLiveObjectCount();

/// Misuse found since Start, by the validation layer or by this one. Each is printed to stderr.
u32 GetMessageCount();

const char *GetAdapterName();
bool IsSoftware();        ///< The processor draws: there is no graphics card.
u64 GetDedicatedMemory(); ///< Bytes.
u64 GetDriverVersion();   ///< Four parts of 16 bits, the first in the highest.

/// 0xb000 (11.0) with compute shaders and unordered access, 0xa100 (10.1) without.
u32 GetFeatureLevel();

/// Null for size 0. writes: how often it is rewritten within two frames. It may be more, but each time that a buffer
/// has to grow costs a new piece of memory in the middle of a frame.
Ref<GraphicsBuffer> CreateBuffer(u32 size, u32 bind, BufferUsage usage, const void *data = nullptr, u32 writes = 1);

/// `data` holds every mip of the first layer from the largest down, then those of the next. Without it: zeros, but
/// anything in a compressed format.
Ref<Texture> CreateTexture(const TextureDesc &desc, const PixelData *data = nullptr);

/// The view keeps its texture.
Ref<TextureView> CreateView(Texture *texture, const TextureViewDesc &desc = {});

Ref<Shader> CreateShader(const ShaderCode &code);

/// From HLSL text with the entry point "main". Errors go to stderr.
Ref<Shader> CompileShader(ShaderStage stage, const char *text);

Ref<VertexLayout> CreateLayout(const VertexElement *elements, u32 count);
Ref<BlendState> CreateBlendState(const BlendDesc &desc);
Ref<Sampler> CreateSampler(const SamplerDesc &desc);
Ref<EventQuery> CreateQuery();

// The driver compiles shaders anew for each state that they are drawn in, which takes many milliseconds. So the program
// keeps a list of these states from run to run. Only while holding the render lock.

/// After Start: what WritePipelines has given. Damaged bytes count as none, and of those of another driver the list
/// alone is used.
void ReadPipelines(Span<const u8> bytes);

/// Returns the size that it takes. Nothing is written when `size` is smaller.
u32 WritePipelines(u8 *bytes, u32 size);

/// Compiles for about this time what earlier runs have needed. False when there is nothing left to do.
bool PreparePipelines(u32 milliseconds);
}

/// The immediate context. Only while holding the render lock.
class GraphicsContext
{
public:
    /// Null targets are allowed. A changed set of targets keeps viewport and scissor.
    void SetTargets(TextureView *const *targets, u32 count, TextureView *depth);
    void SetTarget(TextureView *target, TextureView *depth = nullptr) { SetTargets(&target, 1, depth); }

    void SetLayout(VertexLayout *layout, Topology topology);
    void SetVertexBuffer(u32 slot, GraphicsBuffer *buffer, u32 stride, u32 offset = 0);
    void SetIndexBuffer(GraphicsBuffer *buffer);

    /// Null empties the stage.
    void SetShader(ShaderStage stage, Shader *shader);
    void SetConstants(ShaderStage stage, u32 slot, GraphicsBuffer *buffer);
    void SetTexture(ShaderStage stage, u32 slot, TextureView *view);
    void SetSampler(ShaderStage stage, u32 slot, Sampler *sampler);

    void SetBlend(BlendState *state); ///< Null: off, all channels written.
    void SetDepth(const DepthState &state = {}, u8 stencilReference = 0);
    void SetRaster(const RasterState &state = {});
    void SetViewport(const Viewport &viewport);
    void SetScissor(const ScissorRect &rect); ///< Counts while RasterState::mScissor is on.

    /// Back to what a context starts with: nothing bound.
    void ClearState();

    // Borrowed: what the context holds. See TargetScope.
    TextureView *GetTarget(u32 slot) const;
    TextureView *GetDepthView() const;
    const Viewport &GetViewport() const;
    GraphicsBuffer *GetVertexBuffer(u32 slot, u32 &outStride, u32 &outOffset) const;

    /// The whole buffer's memory, to be written only: stays valid until the next discard, also after the lock is left
    /// and for other threads. With NoOverwrite, bytes that a draw of this frame read may be written again after two
    /// further calls of Present. Null for immutable buffers.
    [[nodiscard]] void *MapBuffer(GraphicsBuffer *buffer, MapMode mode);

    /// Rewrites the first `size` bytes; the others stay. Draws before it keep the old contents. Write all where it is
    /// done often: a graphics card gives the rest back slowly.
    void Update(GraphicsBuffer *buffer, const void *data, u32 size);

    /// Rewrites a rectangle of the largest mip.
    void UpdateTexture(Texture *texture, const PixelData &data, u32 x, u32 y, u32 width, u32 height, u32 layer = 0);
    void UpdateTexture(Texture *texture, const PixelData &data);

    /// Everything; both must have the same size and kind of format.
    void Copy(Texture *to, Texture *from);
    void ClearTarget(TextureView *view, const f32 (&colour)[4]);
    void ClearDepth(TextureView *view, f32 depth, u8 stencil);

    /// Draws nothing, but a draw in the same state will not have to wait until the driver has compiled its shaders.
    void PrepareDraws();

    void Draw(u32 vertices, u32 first = 0, u32 instances = 1, u32 firstInstance = 0);
    void DrawIndexed(u32 indices, u32 first = 0, i32 baseVertex = 0, u32 instances = 1, u32 firstInstance = 0);

    /// What a compute shader writes at u0 to u3. Null empties the slot.
    void SetUnordered(u32 slot, TextureView *view);

    /// So many groups of the compute shader. Nothing runs without a view in each slot that it writes. It sees what was
    /// drawn before, and draws after it see what it writes.
    void Dispatch(u32 x, u32 y, u32 z = 1);

    /// The query answers for everything before this call.
    void EndQuery(EventQuery *query);

    /// Never waits. True for a query that was never ended.
    bool IsQueryDone(EventQuery *query);

    /// Until it is done.
    void WaitForQuery(EventQuery *query);

    /// Hands what was recorded to the graphics card. Present does it too.
    void Flush();

    /// Waits until the graphics card is done. Rows of one layer of the largest mip follow each other without gaps;
    /// depth comes as floats. False when `size` doesn't fit or the device is lost.
    [[nodiscard]] bool ReadTexture(Texture *texture, void *pixels, u32 size, u32 layer = 0);
};

/// Null without a device.
extern GraphicsContext *gContext;

/// Saves the bound targets with their depth view and the viewport, and puts them back at its end.
class TargetScope
{
public:
    TargetScope();
    ~TargetScope();
    TargetScope(const TargetScope &) = delete;
    TargetScope &operator=(const TargetScope &) = delete;

private:
    Ref<TextureView> mTargets[kMaxTargets];
    Ref<TextureView> mDepth;
    Viewport mViewport;
};

struct DisplayMode
{
    u32 mWidth = 0;
    u32 mHeight = 0;
    u32 mRateNumerator = 60; // of the refresh rate in Hz
    u32 mRateDenominator = 1;
    bool mInterlaced = false;
};

/// Main thread.
namespace SwapChain
{
/// Takes an SDL_Window that was made with SDL_WINDOW_VULKAN, or null. The window may be resized, hidden and destroyed
/// at any time; the picture outlives it. Only SDL_Quit must wait for Stop. Called again, it changes the window. False
/// when there is no picture, or no way to show it in this window.
[[nodiscard]] bool Start(void *sdlWindow, u32 width, u32 height);
void Stop();

/// Makes a new back buffer when the size differs: release views of the old one before.
void Resize(u32 width, u32 height);

/// RGBA8Srgb; views may also be RGBA8Unorm. The picture is scaled when the window has another size. Null without a
/// swap chain.
Texture *GetBackBuffer();

/// Whether the screen can show each eye a picture of its own.
bool HasStereo();

/// On: the back buffer has two layers, for the left and the right eye. Release views of the old one before. False when
/// the screen can't do it, or without memory: it has one.
bool SetStereo(bool on);

/// For tests: as if there were such a screen.
void SimulateStereo(bool on);

/// Ends the frame and shows it. At most two frames are under way: the one before this is done afterwards.
void Present(bool waitForScreen);

/// The back buffer as it is shown: RGBA, 4 bytes a pixel, rows from the top. `size` must fit. Holding the render lock.
[[nodiscard]] bool Capture(u8 *rgba, u32 size, u32 eye = 0);

/// Modes of the window's display from small to large. Returns their number, which may exceed `capacity`.
u32 GetDisplayModes(DisplayMode *modes, u32 capacity);
}
}
