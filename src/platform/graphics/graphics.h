#pragma once

// The graphics layer: one device, one immediate context with loose state, one swap chain.
//
//   GraphicsDevice::Start(validation, window) once, main thread
//   SwapChain::Start(window, width, height)   main thread; a null window gives a picture without a screen
//   any thread, never waits for the render lock, null on failure
//   gContext->SetTargets(...) ... Draw(...)   only while holding the render lock
//   SwapChain::Present(...)                   main thread, holding the render lock; ends the frame
//   GraphicsDevice::Stop()                    main thread, after everything was released
//
// State stays set until it is changed, also across frames, and the context keeps a reference to bound objects. Each
// draw uses the buffers' contents at its call, however often they are rewritten in a frame.
//
// A texture that is bound as target is removed from all texture slots, and binding it as texture meanwhile leaves the
// slot empty. Empty slots read as zero. Targets that the pixel shader doesn't write keep their contents; without a
// pixel shader, all of them do.
//
// Clip space has x to the right and y up; depth runs from 0 (near) to 1 (far). Pixels and texture rows count downwards.
// Shaders are HLSL, see shaders/README.md.

#include "core/types.h"

#include <utility>

namespace Kovra
{
/// These values are stored in texture files.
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
    RGBA8Typeless = 27, // views choose one of the next two formats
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
    Discard,     // new memory; earlier draws keep the old contents
    NoOverwrite, // the caller doesn't touch bytes that a draw still reads, see GraphicsContext::MapBuffer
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

/// Uses of a buffer, a texture or a view.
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

/// Base class of everything that the device creates. Use a Ref to keep an object; plain pointers are borrowed.
class GraphicsObject
{
public:
    GraphicsObject(const GraphicsObject &) = delete;
    GraphicsObject &operator=(const GraphicsObject &) = delete;

    /// Thread-safe.
    void AddReference();

    /// Thread-safe. The memory is freed when the frames that use it are done.
    void Release();

protected:
    GraphicsObject();
    virtual ~GraphicsObject();

private:
    friend struct ObjectList;
    /// Frees the parts that belong to the device; the object itself may outlive it.
    virtual void FreeDeviceParts() = 0;
    virtual const char *GetKindName() const = 0;

    u32 mReferences = 1;
    GraphicsObject *mPrevious = nullptr;
    GraphicsObject *mNext = nullptr;
    u64 mLastUse = 0;
};

/// Holds one reference. Null if the creation failed.
template <class T>
class Ref
{
public:
    Ref() = default;
    /// Adds a reference.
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

    /// Takes ownership of the reference with which an object is created.
    static Ref Adopt(T *created)
    {
        Ref ref;
        ref.mObject = created;
        return ref;
    }

    T *Get() const { return mObject; }
    T *operator->() const { return mObject; }
    operator T *() const & { return mObject; }
    operator T *() const && = delete; // the object would have no owner any more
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
    u32 mRowPitch = 0;   // bytes from one row to the next (of blocks in compressed formats)
    u32 mSlicePitch = 0; // 3D textures; 0: row pitch x rows
};

struct TextureViewDesc
{
    u32 mUse = kBindTexture;                    // a single flag, except for views of buffers
    PixelFormat mFormat = PixelFormat::Unknown; // Unknown: the texture's own
    u32 mFirstLayer = 0;
    u32 mLayers = 0;             // 0: all from the first on; targets and depth have exactly one
    bool mReadOnlyDepth = false; // allows reading the texture at the same time, and writing stencil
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

/// A compiled shader. Those of the shaders folder are constants in generated headers.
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

/// One input of a vertex shader. Elements of a slot are stored without gaps. Components missing in the format read as
/// (0, 0, 0, 1).
struct VertexElement
{
    const char *mSemantic; // ignores letter case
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
    bool mIndependent = false; // false: the values of target 0 apply to all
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

/// A plain value that needs no creation. The defaults are the context's initial state.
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
    MagPoint, // linear, but nearest when enlarging
    Anisotropic,
};

enum class TextureAddress : u8
{
    Clamp,
    Wrap,
    Border, // opaque white
};

/// One mode for all directions, or one for each.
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
    CompareTest mCompare = CompareTest::Never; // any other value makes it a comparison sampler
    u32 mAnisotropy = 1;                       // 1 to 16, for Anisotropic
};

class Sampler : public GraphicsObject
{
};

/// Tells when the graphics card has reached a point in the command stream.
class EventQuery : public GraphicsObject
{
};

/// Creation functions are thread-safe, never take the render lock, and return null on failure.
namespace GraphicsDevice
{
/// Main thread. Returns false if this machine can't render: see GetFailure. `validation` is for debug runs and tests.
/// If there are several graphics cards, chooses one that can present in this SDL_Window.
[[nodiscard]] bool Start(bool validation, void *sdlWindow = nullptr);

/// Main thread. Returns after the last frame is done.
void Stop();

/// Returns why Start failed: "The graphics driver lacks ...", else "".
const char *GetFailure();

/// Thread-safe. True if the graphics card has hung, was removed or has rejected commands. It won't come back. All calls
/// stay safe and none waits, but nothing is drawn any more.
bool IsLost();

/// Returns the number of objects that haven't been released. 0 after Stop if nothing leaked; Stop prints the others.
u32 GetLiveObjectCount();

/// Returns the number of misuses found since Start, by the validation layer or by this one. Each is printed to stderr.
u32 GetMessageCount();

const char *GetAdapterName();
bool IsSoftware();        ///< Renders on the CPU: there is no graphics card.
u64 GetDedicatedMemory(); ///< Bytes.
u64 GetDriverVersion();   ///< Four parts of 16 bits, the first in the highest.

/// 0xb000 (11.0) with compute shaders and unordered access, 0xa100 (10.1) without.
u32 GetFeatureLevel();

/// Returns null for size 0. writes: the expected number of rewrites within two frames. More are allowed, but each time
/// a buffer has to grow, it allocates memory in the middle of a frame.
Ref<GraphicsBuffer> CreateBuffer(u32 size, u32 bind, BufferUsage usage, const void *data = nullptr, u32 writes = 1);

/// `data` holds all mips of the first layer from the largest down, then those of the next. Without it, the texture is
/// filled with zeros, but undefined in a compressed format.
Ref<Texture> CreateTexture(const TextureDesc &desc, const PixelData *data = nullptr);

/// The view holds a reference to its texture.
Ref<TextureView> CreateView(Texture *texture, const TextureViewDesc &desc = {});

Ref<Shader> CreateShader(const ShaderCode &code);

/// Compiles HLSL text with the entry point "main". Errors go to stderr.
Ref<Shader> CompileShader(ShaderStage stage, const char *text);

Ref<VertexLayout> CreateLayout(const VertexElement *elements, u32 count);
Ref<BlendState> CreateBlendState(const BlendDesc &desc);
Ref<Sampler> CreateSampler(const SamplerDesc &desc);
Ref<EventQuery> CreateQuery();

// The driver compiles shaders for each state in which they are used, which takes many milliseconds. So the program
// saves a list of these states between runs. Only while holding the render lock.

/// Call after Start with the result of WritePipelines. Damaged data is ignored; from that of another driver, only the
/// list is used.
void ReadPipelines(Span<const u8> bytes);

/// Returns the required size. Writes nothing if `size` is smaller.
u32 WritePipelines(u8 *bytes, u32 size);

/// Compiles pipelines of earlier runs for about this time. Returns false if none are left.
bool PreparePipelines(u32 milliseconds);
}

/// The immediate context. Only while holding the render lock.
class GraphicsContext
{
public:
    /// Null targets are allowed. Changing the targets keeps viewport and scissor.
    void SetTargets(TextureView *const *targets, u32 count, TextureView *depth);
    void SetTarget(TextureView *target, TextureView *depth = nullptr) { SetTargets(&target, 1, depth); }

    void SetLayout(VertexLayout *layout, Topology topology);
    void SetVertexBuffer(u32 slot, GraphicsBuffer *buffer, u32 stride, u32 offset = 0);
    void SetIndexBuffer(GraphicsBuffer *buffer);

    /// Null removes the stage's shader.
    void SetShader(ShaderStage stage, Shader *shader);
    void SetConstants(ShaderStage stage, u32 slot, GraphicsBuffer *buffer);
    void SetTexture(ShaderStage stage, u32 slot, TextureView *view);
    void SetSampler(ShaderStage stage, u32 slot, Sampler *sampler);

    void SetBlend(BlendState *state); ///< Null: off, all channels written.
    void SetDepth(const DepthState &state = {}, u8 stencilReference = 0);
    void SetRaster(const RasterState &state = {});
    void SetViewport(const Viewport &viewport);
    void SetScissor(const ScissorRect &rect); ///< Applies while RasterState::mScissor is on.

    /// Restores the initial state: nothing bound.
    void ClearState();

    // Return borrowed pointers to the bound objects. See TargetScope.
    TextureView *GetTarget(u32 slot) const;
    TextureView *GetDepthView() const;
    const Viewport &GetViewport() const;
    GraphicsBuffer *GetVertexBuffer(u32 slot, u32 &outStride, u32 &outOffset) const;

    /// Returns the whole buffer's memory, for writing only. It stays valid until the next discard, even for other
    /// threads and without the lock. With NoOverwrite, bytes that a draw of this frame reads may be written again after
    /// two further calls of Present. Returns null for immutable buffers.
    [[nodiscard]] void *MapBuffer(GraphicsBuffer *buffer, MapMode mode);

    /// Rewrites the first `size` bytes and keeps the others. Earlier draws keep the old contents. If called often,
    /// write the whole buffer: copying the rest from a graphics card is slow.
    void Update(GraphicsBuffer *buffer, const void *data, u32 size);

    /// Rewrites a rectangle of the largest mip.
    void UpdateTexture(Texture *texture, const PixelData &data, u32 x, u32 y, u32 width, u32 height, u32 layer = 0);
    void UpdateTexture(Texture *texture, const PixelData &data);

    /// Copies the whole texture; both must have the same size and kind of format.
    void Copy(Texture *to, Texture *from);
    void ClearTarget(TextureView *view, const f32 (&colour)[4]);
    void ClearDepth(TextureView *view, f32 depth, u8 stencil);

    /// Draws nothing, but compiles the shaders for the current state, so that the next draw doesn't have to wait for
    /// it.
    void PrepareDraws();

    void Draw(u32 vertices, u32 first = 0, u32 instances = 1, u32 firstInstance = 0);
    void DrawIndexed(u32 indices, u32 first = 0, i32 baseVertex = 0, u32 instances = 1, u32 firstInstance = 0);

    /// Sets the view that a compute shader writes at u0 to u3. Null empties the slot.
    void SetUnordered(u32 slot, TextureView *view);

    /// Runs x * y * z groups of the compute shader, unless a slot that it writes has no view. It sees the results of
    /// earlier draws, and later draws see its own.
    void Dispatch(u32 x, u32 y, u32 z = 1);

    /// Makes the query cover everything before this call.
    void EndQuery(EventQuery *query);

    /// Never waits. Returns true for a query without EndQuery.
    bool IsQueryDone(EventQuery *query);

    /// Waits until the query is done.
    void WaitForQuery(EventQuery *query);

    /// Submits the recorded commands to the graphics card. Present does this, too.
    void Flush();

    /// Waits until the graphics card is done, then reads one layer of the largest mip, without gaps between rows; depth
    /// is returned as floats. Returns false if `size` is wrong or the device is lost.
    [[nodiscard]] bool ReadTexture(Texture *texture, void *pixels, u32 size, u32 layer = 0);
};

/// Null if there is no device.
extern GraphicsContext *gContext;

/// Saves the bound targets with their depth view and the viewport, and restores them in its destructor.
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
/// Takes an SDL_Window created with SDL_WINDOW_VULKAN, or null. The window may be resized, hidden and destroyed at any
/// time; the picture outlives it. Only SDL_Quit must wait for Stop. Further calls change the window. Returns false if
/// there is no picture, or no way to show it in this window.
[[nodiscard]] bool Start(void *sdlWindow, u32 width, u32 height);
void Stop();

/// Creates a new back buffer if the size differs: release views of the old one first.
void Resize(u32 width, u32 height);

/// The format is RGBA8Srgb; views may also be RGBA8Unorm. The picture is scaled if the window has another size. Returns
/// null without a swap chain.
Texture *GetBackBuffer();

/// True if the screen can show a separate picture to each eye.
bool HasStereo();

/// On: the back buffer has two layers, for the left and the right eye. Release views of the old one first. Returns
/// false, and the back buffer has one layer, if the screen doesn't support it or if out of memory.
bool SetStereo(bool on);

/// For tests: pretends that there is such a screen.
void SimulateStereo(bool on);

/// Ends the frame and shows it. At most two frames are in progress: waits until the one before this is done.
void Present(bool waitForScreen);

/// Reads the back buffer as it is shown: RGBA, 4 bytes per pixel, rows from the top. `size` must match. Only while
/// holding the render lock.
[[nodiscard]] bool Capture(u8 *rgba, u32 size, u32 eye = 0);

/// Lists the modes of the window's display in ascending order. Returns their number, which may exceed `capacity`.
u32 GetDisplayModes(DisplayMode *modes, u32 capacity);
}
}
