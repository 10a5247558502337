// Build step for the shaders folder. It turns
//
//   shaders/render/*.hlsl   into   shaders/render.h, which declares a constant for every entry point,
//   shaders/render/sky.hlsl into   a source file with their code
//
// An entry point is a function after [shader("vertex")], [shader("pixel")] or [shader("compute")].

#include "platform/graphics/shader_compiler.h"

#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

using namespace Kovra;

namespace
{
struct EntryPoint
{
    ShaderStage mStage;
    std::string mName;
};
}

static std::vector<std::string> sIncludes;

static bool ReadText(const char *path, std::string &outText)
{
    std::FILE *file = std::fopen(path, "rb");
    if (!file)
    {
        std::fprintf(stderr, "%s: can't be read\n", path);
        return false;
    }
    char part[4096];
    for (size_t length; (length = std::fread(part, 1, sizeof(part), file)) != 0;)
    {
        outText.append(part, length);
    }
    std::fclose(file);
    return true;
}

static bool WriteText(const char *path, const std::string &text)
{
    std::FILE *file = std::fopen(path, "wb");
    const bool written = file && std::fwrite(text.data(), 1, text.size(), file) == text.size();
    if ((file && std::fclose(file) != 0) || !written)
    {
        std::fprintf(stderr, "%s: can't be written\n", path);
        return false;
    }
    return true;
}

/// The function's name is the word before the first bracket after the mark.
static bool FindEntryPoints(const char *path, const std::string &text, std::vector<EntryPoint> &outPoints)
{
    static const char kMark[] = "[shader(\"";
    for (size_t at = 0; (at = text.find(kMark, at)) != std::string::npos;)
    {
        at += sizeof(kMark) - 1;
        EntryPoint point;
        if (text.compare(at, 7, "vertex\"") == 0)
        {
            point.mStage = ShaderStage::Vertex;
        }
        else if (text.compare(at, 6, "pixel\"") == 0)
        {
            point.mStage = ShaderStage::Pixel;
        }
        else if (text.compare(at, 8, "compute\"") == 0)
        {
            point.mStage = ShaderStage::Compute;
        }
        else
        {
            std::fprintf(stderr, "%s: unknown stage at %.20s\n", path, text.c_str() + at);
            return false;
        }
        size_t next = text.find(']', at);
        // Further attributes, as [numthreads(8, 8, 1)], may follow.
        for (size_t first; next != std::string::npos; next = text.find(']', first))
        {
            first = text.find_first_not_of(" \t\r\n", next + 1);
            if (first == std::string::npos || text[first] != '[')
            {
                break;
            }
        }
        const size_t bracket = next == std::string::npos ? next : text.find('(', next);
        const size_t last = bracket == std::string::npos ? bracket : text.find_last_not_of(" \t\r\n", bracket - 1);
        if (last == std::string::npos)
        {
            std::fprintf(stderr, "%s: no function follows a [shader] mark\n", path);
            return false;
        }
        const size_t first = text.find_last_of(" \t\r\n", last) + 1;
        point.mName = text.substr(first, last + 1 - first);
        outPoints.push_back(point);
        at = bracket;
    }
    return true;
}

static int WriteHeader(const char *outputPath, char **paths, int count)
{
    std::string header = "#pragma once\n\n#include \"platform/graphics/graphics.h\"\n\nnamespace Kovra::Shaders\n{\n";
    for (int i = 0; i < count; ++i)
    {
        std::string text;
        std::vector<EntryPoint> points;
        if (!ReadText(paths[i], text) || !FindEntryPoints(paths[i], text, points))
        {
            return 1;
        }
        for (const EntryPoint &point : points)
        {
            header += "extern const ShaderCode " + point.mName + ";\n";
        }
    }
    header += "}\n";
    // A shader that only changed inside must not rebuild whoever reads the header.
    std::string old;
    if (std::FILE *file = std::fopen(outputPath, "rb"))
    {
        std::fclose(file);
        ReadText(outputPath, old);
    }
    return old == header || WriteText(outputPath, header) ? 0 : 1;
}

static void AppendWords(const ShaderCode &code, std::string &text)
{
    char word[16];
    for (u32 i = 0; i < code.mCount; ++i)
    {
        std::snprintf(word, sizeof(word), "%s0x%x,", i % 16 == 0 ? "\n" : "", code.mWords[i]);
        text += word;
    }
}

/// Returns the path as a list of dependencies names it.
static std::string EscapeSpaces(std::string path)
{
    for (size_t at = 0; (at = path.find(' ', at)) != std::string::npos; at += 2)
    {
        path.insert(at, 1, '\\');
    }
    return path;
}

static int WriteCode(const char *outputPath, const char *dependencyPath, const char *path, const char *includeFolder)
{
    std::string text;
    std::vector<EntryPoint> points;
    if (!ReadText(path, text) || !FindEntryPoints(path, text, points))
    {
        return 1;
    }
    std::string output = "#include \"platform/graphics/graphics.h\"\n\nnamespace Kovra::Shaders\n{\n";
    for (const EntryPoint &point : points)
    {
        CompiledHlsl result;
        const HlslSource source = {.mStage = point.mStage,
                                   .mText = text.c_str(),
                                   .mEntry = point.mName.c_str(),
                                   .mName = path,
                                   .mIncludeFolder = includeFolder,
                                   .mOnInclude = [](const char *include) { sIncludes.push_back(include); }};
        const bool compiled = CompileHlsl(source, result);
        if (!compiled || std::strstr(result.GetMessages(), "WARNING"))
        {
            std::fprintf(stderr, "%s: %s\n%s\n", path, point.mName.c_str(), result.GetMessages());
        }
        if (!compiled)
        {
            return 1;
        }
        output += "static constexpr u32 k" + point.mName + "[] = {";
        AppendWords(result.GetCode(), output);
        output += "};\nextern const ShaderCode " + point.mName + ";\nconstinit const ShaderCode " + point.mName +
                  " = {k" + point.mName + ", " + std::to_string(result.GetCode().mCount) + "};\n\n";
    }
    std::string dependencies = EscapeSpaces(outputPath) + ": " + EscapeSpaces(path);
    for (const std::string &include : sIncludes)
    {
        dependencies += " " + EscapeSpaces(include);
    }
    return WriteText(outputPath, output + "}\n") && WriteText(dependencyPath, dependencies + "\n") ? 0 : 1;
}

int main(int argc, char **argv)
{
    if (argc >= 3 && std::strcmp(argv[1], "header") == 0)
    {
        return WriteHeader(argv[2], argv + 3, argc - 3);
    }
    if (argc == 6 && std::strcmp(argv[1], "code") == 0)
    {
        return WriteCode(argv[2], argv[3], argv[4], argv[5]);
    }
    std::fprintf(stderr,
                 "shader_compiler header <output> <sources ...>\n"
                 "shader_compiler code <output> <dependencies> <source> <include folder>\n");
    return 2;
}
