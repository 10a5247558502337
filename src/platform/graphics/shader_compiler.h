#pragma once

// Compiles HLSL for the device: the shaders folder at build time, a few texts at run time.

#include "platform/graphics/graphics.h"

namespace Kovra
{
struct HlslSource
{
    ShaderStage mStage = ShaderStage::Vertex;
    const char *mText = nullptr;
    const char *mEntry = "main";
    const char *mName = "text";           // for messages
    const char *mIncludeFolder = nullptr; // null: the text includes nothing
    void (*mOnInclude)(const char *path) = nullptr;
};

/// Owns the result of a compilation.
class CompiledHlsl
{
public:
    CompiledHlsl() = default;
    ~CompiledHlsl();
    CompiledHlsl(const CompiledHlsl &) = delete;
    CompiledHlsl &operator=(const CompiledHlsl &) = delete;

    const ShaderCode &GetCode() const { return mCode; }
    const char *GetMessages() const { return mMessages ? mMessages : ""; }

private:
    friend bool CompileHlsl(const HlslSource &source, CompiledHlsl &outResult);
    ShaderCode mCode;
    char *mMessages = nullptr;
};

/// Thread-safe. On failure only the messages are set.
[[nodiscard]] bool CompileHlsl(const HlslSource &source, CompiledHlsl &outResult);
}
