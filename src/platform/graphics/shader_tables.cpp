/*
 * Walks a SPIR-V module to collect what the device needs to know of it, then writes a smaller
 * module behind those tables. Read first fills one Id per SPIR-V id and then turns the decorated
 * variables into bindings, inputs, outputs and a mask of targets. Rewrite copies the instructions
 * without names and semantics, patches descriptor sets and positions and fills in mLocationWord,
 * so it needs the tables of Read. Join comes last and packs everything into one heap block. The
 * input words must stay in place until Rewrite is done, as the semantics point into them.
 */
#include "platform/graphics/shader_tables.h"

#include "core/memory/aligned.h"
#include "platform/graphics/shader_code.h"

#include <glslang/SPIRV/spirv.hpp>

#include <algorithm>
#include <cstring>
#include <vector>

namespace Kovra
{
namespace
{
// One type instruction. Following mElement leads from a pointer through arrays, matrices and
// vectors to the scalar, where it is 0, which is no valid id.
struct Type
{
    spv::Op mOp = spv::OpNop;
    u32 mElement = 0; // id of the type that it is made of
    u32 mCount = 1;   // columns, or elements of an array
    TextureShape mShape = TextureShape::Plane;
    bool mStorage = false; // image for unordered access
};

/// The module's data on one id.
struct Id
{
    Type mType;
    u32 mValue = 0; // of constants
    u32 mPointer = 0;
    spv::StorageClass mClass = spv::StorageClassMax; // of variables
    // All bits set means that the id has no such decoration, since 0 is a valid location and
    // binding.
    u32 mLocation = ~0u;
    u32 mBinding = ~0u;
    bool mBuiltIn = false;
    bool mFlat = false;
    // Points into the module's own words, where strings end with a zero.
    const char *mSemantic = nullptr;
};

class TableMaker
{
public:
    TableMaker(ShaderStage stage, const u32 *words, u32 count) : mStage(stage), mWords(words), mCount(count) {}

    const char *Read();
    void Rewrite();
    u32 *Join(u32 &outCount) const;

private:
    void ReadType(spv::Op op, const u32 *word);
    void ReadImage(const u32 *word);
    void ReadDecoration(const u32 *word);
    const char *AddBinding(const Id &id);
    const char *AddVariable(u32 index, const Id &id);
    bool IsPosition(const Id &id) const;
    void RewriteDecoration(const u32 *word, u32 length);
    void AddDecorations();
    const Type &Follow(u32 type) const { return mIds[type].mType; }

    ShaderStage mStage;
    const u32 *mWords;
    u32 mCount;
    std::vector<Id> mIds;
    std::vector<ShaderBinding> mBindings;
    std::vector<ShaderVariable> mInputs;
    std::vector<ShaderVariable> mOutputs;
    std::vector<u32> mVariableIds[2]; // of inputs and outputs, in the same order
    std::vector<u32> mCode;
    u32 mTargets = 0;
};
}

static spv::Op GetOp(u32 word)
{
    return static_cast<spv::Op>(word & spv::OpCodeMask);
}

// A first word of 0x0004002B means four words with opcode 43, OpConstant. The count includes this
// word itself.
static u32 GetLength(u32 word)
{
    return word >> spv::WordCountShift;
}

void TableMaker::ReadImage(const u32 *word)
{
    Type &type = mIds[word[1]].mType;
    const auto dimension = static_cast<spv::Dim>(word[3]);
    const bool isArray = word[5] != 0;
    TextureShape shape = TextureShape::Plane;
    // The operands from word 2 on are the sampled type, dimension, depth, arrayed, multisampled
    // and sampled. A depth of 1 marks an image for comparison.
    if (word[4] == 1)
    {
        shape = dimension == spv::DimCube ? TextureShape::DepthCube
                : isArray                 ? TextureShape::DepthPlaneArray
                                          : TextureShape::DepthPlane;
    }
    else
    {
        shape = dimension == spv::Dim1D     ? TextureShape::Line
                : dimension == spv::Dim3D   ? TextureShape::Volume
                : dimension == spv::DimCube ? TextureShape::Cube
                : isArray                   ? TextureShape::PlaneArray
                                            : TextureShape::Plane;
        if (Follow(word[2]).mOp == spv::OpTypeInt)
        {
            // The Uint shapes repeat the order of the first five, so PlaneArray, 2, plus UintLine,
            // 5, gives UintPlaneArray, 7. Both signed and unsigned integers come here.
            shape = static_cast<TextureShape>(static_cast<u32>(shape) + static_cast<u32>(TextureShape::UintLine));
        }
    }
    type.mShape = shape;
    // Sampled is 2 for images that are read and written without a sampler.
    type.mStorage = word[7] == 2;
}

void TableMaker::ReadType(spv::Op op, const u32 *word)
{
    Type &type = mIds[word[1]].mType;
    type.mOp = op;
    switch (op)
    {
    case spv::OpTypeVector:
        // mCount stays 1, because a vector of up to four 32-bit numbers takes one location. A
        // float4x4 gets 4 below.
        type.mElement = word[2];
        break;
    case spv::OpTypeMatrix:
        type.mElement = word[2];
        type.mCount = word[3];
        break;
    case spv::OpTypeArray:
        type.mElement = word[2];
        // The length is the id of a constant, which SPIR-V declares before its use, so its value
        // has been read by now.
        type.mCount = mIds[word[3]].mValue;
        break;
    case spv::OpTypePointer:
        type.mElement = word[3];
        break;
    case spv::OpTypeImage:
        ReadImage(word);
        break;
    default:
        break;
    }
}

// Decorations stand before the types and variables that they describe, so they are stored by id
// and joined with the rest in the second half of Read.
void TableMaker::ReadDecoration(const u32 *word)
{
    Id &id = mIds[word[1]];
    switch (static_cast<spv::Decoration>(word[2]))
    {
    case spv::DecorationLocation:
        id.mLocation = word[3];
        break;
    case spv::DecorationBinding:
        id.mBinding = word[3];
        break;
    case spv::DecorationBuiltIn:
        id.mBuiltIn = true;
        break;
    case spv::DecorationFlat:
        id.mFlat = true;
        break;
    case spv::DecorationUserSemantic:
        id.mSemantic = reinterpret_cast<const char *>(word + 3);
        break;
    default:
        break;
    }
}

/// A vertex shader that passes its position on with `inout` gets an ordinary output from the compiler.
bool TableMaker::IsPosition(const Id &id) const
{
    return mStage == ShaderStage::Vertex && id.mClass == spv::StorageClassOutput && id.mSemantic &&
           std::strncmp(id.mSemantic, "SV_POSITION", 11) == 0;
}

const char *TableMaker::AddBinding(const Id &id)
{
    const Type *type = &Follow(Follow(id.mPointer).mElement);
    // Each binding holds one descriptor. The compiler's flattening splits arrays that are indexed
    // by constants, so one that is still an array here can't be bound.
    if (type->mOp == spv::OpTypeArray)
    {
        return "arrays of textures or samplers must be indexed by constants";
    }
    // The shape only differs from Plane for images. The unused byte is zero because FindSetLayout
    // compares bindings as bytes.
    ShaderBinding binding = {static_cast<u8>(id.mBinding), BindingKind::Constants, type->mShape, 0};
    u32 first = 0;
    u32 end = kFirstTextureBinding;
    if (type->mOp == spv::OpTypeSampler)
    {
        binding.mKind = BindingKind::Sampler;
        first = kFirstSamplerBinding;
        end = kFirstUnorderedBinding;
    }
    else if (type->mOp == spv::OpTypeImage)
    {
        binding.mKind = type->mStorage ? BindingKind::UnorderedTexture : BindingKind::Texture;
        first = type->mStorage ? kFirstUnorderedBinding : kFirstTextureBinding;
        end = type->mStorage ? 256 : kFirstSamplerBinding;
    }
    else if (id.mClass == spv::StorageClassStorageBuffer)
    {
        binding.mKind = BindingKind::UnorderedBuffer;
        first = kFirstUnorderedBinding;
        end = 256;
    }
    // Register t32 would become binding 48, which belongs to the samplers, so it is refused here.
    // Since no range ends above 256, the cast to a byte above loses nothing in a binding that is
    // kept.
    if (id.mBinding < first || id.mBinding >= end)
    {
        return "a register is out of range";
    }
    mBindings.push_back(binding);
    return nullptr;
}

const char *TableMaker::AddVariable(u32 index, const Id &id)
{
    const bool isInput = id.mClass == spv::StorageClassInput;
    if (mStage == ShaderStage::Pixel && !isInput)
    {
        // Targets are matched by number and need no names: locations 0 and 2 give the mask 5.
        mTargets |= 1u << id.mLocation;
        return id.mLocation < kMaxTargets ? nullptr : "a pixel shader writes too many targets";
    }
    if (!id.mSemantic)
    {
        return "an input or output has no semantic";
    }
    ShaderVariable variable = {};
    size_t length = std::strlen(id.mSemantic);
    u32 scale = 1;
    // Takes digits from the end: TEXCOORD12 adds 2, then 1 times 10, and leaves TEXCOORD with
    // index 12. The first character stays even if it is a digit.
    while (length > 1 && id.mSemantic[length - 1] >= '0' && id.mSemantic[length - 1] <= '9')
    {
        variable.mIndex = static_cast<u8>(variable.mIndex + (id.mSemantic[--length] - '0') * scale);
        scale *= 10;
    }
    if (length >= sizeof(variable.mSemantic))
    {
        return "a semantic is longer than 21 letters";
    }
    std::memcpy(variable.mSemantic, id.mSemantic, length);
    variable.mLocation = id.mLocation;
    variable.mLocations = static_cast<u8>(Follow(Follow(id.mPointer).mElement).mCount);
    (isInput ? mInputs : mOutputs).push_back(variable);
    // Grows in step with its table, so that RewriteDecoration can find the entry by position.
    mVariableIds[isInput ? 0 : 1].push_back(index);
    return nullptr;
}

/// Returns a fault, or null.
const char *TableMaker::Read()
{
    // Word 3 of the header is the bound, which is above every id, so ids can index the vector
    // directly.
    mIds.resize(mWords[3]);
    for (u32 at = 5; at < mCount; at += GetLength(mWords[at]))
    {
        const u32 *word = mWords + at;
        const spv::Op op = GetOp(word[0]);
        if (op >= spv::OpTypeVoid && op <= spv::OpTypePipe)
        {
            ReadType(op, word);
        }
        else if (op == spv::OpDecorate || op == spv::OpDecorateString)
        {
            ReadDecoration(word);
        }
        else if (op == spv::OpConstant)
        {
            mIds[word[2]].mValue = word[3];
        }
        else if (op == spv::OpVariable)
        {
            mIds[word[2]].mPointer = word[1];
            mIds[word[2]].mClass = static_cast<spv::StorageClass>(word[3]);
        }
    }
    const char *fault = nullptr;
    // Only now is each id complete, with its decorations, type and variable data. The walk by
    // rising id also fixes the order of the inputs and outputs. It stops at the first fault.
    for (u32 index = 0; index < mIds.size() && !fault; ++index)
    {
        const Id &id = mIds[index];
        if (id.mBinding != ~0u)
        {
            fault = AddBinding(id);
        }
        else if (id.mLocation != ~0u && !id.mBuiltIn && !IsPosition(id))
        {
            fault = AddVariable(index, id);
        }
    }
    // Constants first, and dynamic offsets go by this order.
    std::sort(mBindings.begin(),
              mBindings.end(),
              [](const ShaderBinding &a, const ShaderBinding &b) { return a.mBinding < b.mBinding; });
    return fault;
}

void TableMaker::RewriteDecoration(const u32 *word, u32 length)
{
    const Id &id = mIds[word[1]];
    const u32 at = static_cast<u32>(mCode.size());
    mCode.insert(mCode.end(), word, word + length);
    if (word[2] == spv::DecorationDescriptorSet)
    {
        // Vertex and compute shaders use set 0 and pixel shaders set 1, so the two stages of a
        // draw don't collide.
        mCode[at + 3] = mStage == ShaderStage::Pixel ? 1 : 0;
    }
    else if (word[2] == spv::DecorationLocation && IsPosition(id))
    {
        // Both decorations take four words, so the location can be turned into the position
        // built-in in place.
        mCode[at + 2] = spv::DecorationBuiltIn;
        mCode[at + 3] = spv::BuiltInPosition;
    }
    else if (word[2] == spv::DecorationLocation)
    {
        for (u32 side = 0; side < 2; ++side)
        {
            for (u32 i = 0; i < mVariableIds[side].size(); ++i)
            {
                if (mVariableIds[side][i] == word[1])
                {
                    (side == 0 ? mInputs : mOutputs)[i].mLocationWord = at + 3;
                }
            }
        }
    }
}

void TableMaker::AddDecorations()
{
    for (u32 index = 0; index < mIds.size(); ++index)
    {
        const Id &id = mIds[index];
        // Passes that draw a mesh twice with different pixel shaders compare depth for equality.
        if (IsPosition(id))
        {
            mCode.insert(mCode.end(), {3u << spv::WordCountShift | spv::OpDecorate, index, spv::DecorationInvariant});
        }
        // Integers can't be interpolated.
        if (mStage == ShaderStage::Pixel && id.mClass == spv::StorageClassInput && !id.mFlat && !id.mBuiltIn)
        {
            const Type *type = &Follow(Follow(id.mPointer).mElement);
            // An input of type uint2[3] leads from the array to the vector to the integer.
            while (type->mElement != 0)
            {
                type = &Follow(type->mElement);
            }
            if (type->mOp == spv::OpTypeInt)
            {
                mCode.insert(mCode.end(), {3u << spv::WordCountShift | spv::OpDecorate, index, spv::DecorationFlat});
            }
        }
    }
}

void TableMaker::Rewrite()
{
    // No ids are added, so the header with its bound stays valid.
    mCode.assign(mWords, mWords + 5);
    bool decorationsAdded = false;
    for (u32 at = 5; at < mCount; at += GetLength(mWords[at]))
    {
        const u32 *word = mWords + at;
        const u32 length = GetLength(word[0]);
        switch (GetOp(word[0]))
        {
        case spv::OpExtension:
            // Only there for the semantics.
            if (std::strncmp(reinterpret_cast<const char *>(word + 1), "SPV_GOOGLE_", 11) != 0)
            {
                mCode.insert(mCode.end(), word, word + length);
            }
            break;
        case spv::OpDecorateString:
        case spv::OpMemberDecorateString:
        case spv::OpName:
        case spv::OpMemberName:
        case spv::OpSource:
        case spv::OpSourceExtension:
        case spv::OpModuleProcessed:
            break;
        case spv::OpDecorate:
            // Decorations must stand in the module's section for them, so the added ones go right
            // before the first existing one.
            if (!decorationsAdded)
            {
                AddDecorations();
                decorationsAdded = true;
            }
            RewriteDecoration(word, length);
            break;
        default:
            mCode.insert(mCode.end(), word, word + length);
            break;
        }
    }
}

u32 *TableMaker::Join(u32 &outCount) const
{
    ShaderHead head = {};
    head.mMagic = ShaderHead::kMagic;
    head.mStage = static_cast<u8>(mStage);
    head.mTargets = static_cast<u8>(mTargets);
    head.mBindingCount = static_cast<u8>(mBindings.size());
    head.mInputCount = static_cast<u8>(mInputs.size());
    head.mOutputCount = static_cast<u8>(mOutputs.size());
    head.mCodeWords = static_cast<u32>(mCode.size());

    const struct
    {
        const void *mData;
        size_t mSize;
    } parts[] = {{&head, sizeof(head)},
                 {mBindings.data(), mBindings.size() * sizeof(ShaderBinding)},
                 {mInputs.data(), mInputs.size() * sizeof(ShaderVariable)},
                 {mOutputs.data(), mOutputs.size() * sizeof(ShaderVariable)},
                 {mCode.data(), mCode.size() * sizeof(u32)}};
    // Every part is a multiple of four bytes, so nothing needs padding. Two bindings, one input
    // and one output put the SPIR-V at byte 16 + 8 + 32 + 32 = 88, which is word 22.
    size_t size = 0;
    for (const auto &part : parts)
    {
        size += part.mSize;
    }
    u8 *words = static_cast<u8 *>(AllocHeap(size));
    outCount = static_cast<u32>(size / sizeof(u32));
    u8 *next = words;
    for (const auto &part : parts)
    {
        // An empty vector may have a null data pointer, which memcpy must not get.
        if (words && part.mSize != 0)
        {
            std::memcpy(next, part.mData, part.mSize);
            next += part.mSize;
        }
    }
    return reinterpret_cast<u32 *>(words);
}

u32 *MakeShaderCode(ShaderStage stage, const u32 *spirv, u32 spirvCount, u32 &outCount, const char *&outFault)
{
    TableMaker maker(stage, spirv, spirvCount);
    outFault = maker.Read();
    if (outFault)
    {
        return nullptr;
    }
    maker.Rewrite();
    // Null without a fault means that the allocation in Join failed.
    return maker.Join(outCount);
}
}
