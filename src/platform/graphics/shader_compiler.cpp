/*
 * Compiles one HLSL text into the block that the device loads. The text is first cleared of
 * constructs that the parser misreads, then glslang parses, links and maps it to SPIR-V, and
 * MakeShaderCode turns that into tables and code. Log text from these steps gathers in one string
 * and is handed over with the result, also on success, so that warnings reach the caller. The
 * result's two blocks come from the heap and belong to CompiledHlsl, which frees them.
 */
#include "platform/graphics/shader_compiler.h"

#include "core/memory/aligned.h"
#include "platform/graphics/shader_code.h"
#include "platform/graphics/shader_tables.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
/// Finds #include "name" in one folder.
class FolderIncluder : public glslang::TShader::Includer
{
public:
    explicit FolderIncluder(const HlslSource &source) : mSource(source) {}

    // A null result tells glslang that the include was not found, which makes the parse fail with
    // a message. The name is appended to the folder as it stands, so nested includes are also
    // looked up from that folder, not from the including file.
    IncludeResult *includeLocal(const char *name, const char *, size_t) override
    {
        if (!mSource.mIncludeFolder)
        {
            return nullptr;
        }
        const std::string path = std::string(mSource.mIncludeFolder) + "/" + name;
        std::FILE *file = std::fopen(path.c_str(), "rb");
        if (!file)
        {
            return nullptr;
        }
        auto *text = new std::string;
        char part[4096];
        for (size_t length; (length = std::fread(part, 1, sizeof(part), file)) != 0;)
        {
            text->append(part, length);
        }
        std::fclose(file);
        if (mSource.mOnInclude)
        {
            mSource.mOnInclude(path.c_str());
        }
        // The result points into the string's characters, so the string travels along as user data
        // and lives until releaseInclude.
        return new IncludeResult(path, text->data(), text->size(), text);
    }

    void releaseInclude(IncludeResult *result) override
    {
        if (result)
        {
            delete static_cast<std::string *>(result->userData);
            delete result;
        }
    }

private:
    const HlslSource &mSource;
};
}

/// Blanks out what the compiler misreads. Lines keep their numbers and letters their columns.
static std::string PrepareText(const char *source)
{
    std::string text = source;
    const auto blank = [&text](size_t first, size_t end)
    {
        for (size_t i = first; i < end; ++i)
        {
            text[i] = text[i] == '\n' ? '\n' : ' ';
        }
    };
    // An `inout const` parameter would lose its output.
    for (size_t at = 0; (at = text.find("inout", at)) != std::string::npos; at += 5)
    {
        const size_t next = text.find_first_not_of(" \t\r\n", at + 5);
        // At least one blank must follow, so a name that merely starts this way, such as
        // inoutconst, is left alone.
        if (next != std::string::npos && next != at + 5 && text.compare(next, 5, "const") == 0)
        {
            blank(next, next + 5);
        }
    }
    // This attribute marks entry points for the build tool.
    for (size_t at = 0; (at = text.find("[shader(", at)) != std::string::npos;)
    {
        const size_t end = text.find(']', at);
        // Blanking also removes the match, so the next search from the same place moves on.
        // Without a closing bracket the rest of the text goes.
        blank(at, end == std::string::npos ? text.size() : end + 1);
    }
    return text;
}

// Copies the terminating zero too. If the allocation fails, the messages stay null and GetMessages
// returns an empty text.
static char *CopyText(const std::string &text)
{
    char *copy = static_cast<char *>(AllocHeap(text.size() + 1));
    if (copy)
    {
        std::memcpy(copy, text.c_str(), text.size() + 1);
    }
    return copy;
}

static void SetUpShader(glslang::TShader &shader, EShLanguage language, const HlslSource &source)
{
    shader.setEntryPoint("main");
    shader.setSourceEntryPoint(source.mEntry);
    shader.setEnvInput(glslang::EShSourceHlsl, language, glslang::EShClientVulkan, 100);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_3);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_6);
    shader.setEnvTargetHlslFunctionality1(); // writes the semantics
    // Register t3 becomes binding 19, s2 becomes 50 and u1 becomes 65, while b registers keep
    // their number. The ranges in TableMaker::AddBinding rely on these shifts.
    shader.setShiftBinding(glslang::EResTexture, kFirstTextureBinding);
    shader.setShiftBinding(glslang::EResSampler, kFirstSamplerBinding);
    shader.setShiftBinding(glslang::EResImage, kFirstUnorderedBinding);
    shader.setShiftBinding(glslang::EResUav, kFirstUnorderedBinding);
    shader.setShiftBinding(glslang::EResSsbo, kFirstUnorderedBinding);
    // Inputs and outputs need a location each, as TableMaker recognises them by it.
    shader.setAutoMapLocations(true);
    shader.setHlslIoMapping(true);
    shader.setFlattenUniformArrays(true);
    shader.setNoStorageFormat(true);
    shader.setNanMinMaxClamp(true); // saturate(NaN) is 0
    shader.setDxPositionW(true);
}

static bool CompileToSpirv(const HlslSource &source, std::vector<u32> &outSpirv, std::string &outMessages)
{
    static const bool sReady = glslang::InitializeProcess();
    const EShLanguage language = source.mStage == ShaderStage::Vertex  ? EShLangVertex
                                 : source.mStage == ShaderStage::Pixel ? EShLangFragment
                                                                       : EShLangCompute;
    const std::string text = PrepareText(source.mText);
    // The shader keeps these pointers instead of copying the text, so the text must outlive the
    // parse.
    const char *strings[] = {text.c_str()};
    const int lengths[] = {static_cast<int>(text.size())};
    const char *names[] = {source.mName};

    glslang::TShader shader(language);
    shader.setStringsWithLengthsAndNames(strings, lengths, names, 1);
    SetUpShader(shader, language, source);
    const auto messages = static_cast<EShMessages>(EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules |
                                                   EShMsgHlslOffsets | EShMsgHlslLegalization);
    FolderIncluder includer(source);
    const bool parsed = sReady && shader.parse(GetDefaultResources(), 500, false, messages, includer);
    outMessages = shader.getInfoLog();
    if (!parsed)
    {
        return false;
    }
    glslang::TProgram program;
    // The program keeps a pointer to the shader, so it is declared later and thus destroyed first.
    program.addShader(&shader);
    // mapIO applies the binding shifts and assigns the locations, so it must run before the SPIR-V
    // is generated.
    const bool linked = program.link(messages) && program.mapIO();
    outMessages += program.getInfoLog();
    if (!linked)
    {
        return false;
    }
    glslang::SpvOptions options;
    options.disableOptimizer = false; // or every shader would keep all constant blocks that it includes
    options.stripDebugInfo = true;
    glslang::GlslangToSpv(*program.getIntermediate(language), outSpirv, &options);
    return !outSpirv.empty();
}

bool CompileHlsl(const HlslSource &source, CompiledHlsl &outResult)
{
    std::vector<u32> spirv;
    std::string messages;
    // Stays null if the compilation itself failed, as the log then holds the reason.
    const char *fault = nullptr;
    if (CompileToSpirv(source, spirv, messages))
    {
        outResult.mCode.mWords =
            MakeShaderCode(source.mStage, spirv.data(), static_cast<u32>(spirv.size()), outResult.mCode.mCount, fault);
    }
    if (fault)
    {
        messages += std::string("ERROR: ") + source.mName + ": " + fault + "\n";
    }
    outResult.mMessages = CopyText(messages);
    // Checks the words, not the fault, because a failed allocation leaves both null.
    return outResult.mCode.mWords != nullptr;
}

CompiledHlsl::~CompiledHlsl()
{
    FreeHeap(const_cast<u32 *>(mCode.mWords));
    FreeHeap(mMessages);
}
}
