#include "platform/films/film_reader.h"
#include "tests/support/film_writer.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <gtest/gtest.h>

namespace Kovra
{
static constexpr u32 kSize = 48; // pixels
static constexpr u32 kRate = 20;

/// Each picture is a little redder than the one before.
static std::vector<u8> MakePicture(u32 number)
{
    std::vector<u8> pixels(4 * kSize * kSize, 40);
    for (size_t pixel = 0; pixel < pixels.size(); pixel += 4)
    {
        pixels[pixel] = static_cast<u8>(20 + 5 * number);
    }
    return pixels;
}

/// Two seconds, with a tone of 440 Hz on the left. In the first of the sound tracks it is on the right.
static std::string MakeFilm()
{
    constexpr u32 kPictures = 2 * kRate, kSampleRate = 24000;
    FilmWriter film({.mWidth = kSize,
                     .mHeight = kSize,
                     .mFrameRate = kRate,
                     .mChannels = 2,
                     .mSoundTracks = 2,
                     .mSampleRate = kSampleRate});
    for (u32 picture = 0; picture < kPictures; ++picture)
    {
        std::vector<i16> sound, other;
        for (u32 frame = 0; frame < kSampleRate / kRate; ++frame)
        {
            const f64 time = f64(picture * kSampleRate / kRate + frame) / kSampleRate;
            sound.push_back(static_cast<i16>(12000 * std::sin(2 * M_PI * 440 * time)));
            sound.push_back(0);
            other.push_back(0);
            other.push_back(sound[2 * frame]);
        }
        film.AddPicture(MakePicture(picture).data(), picture + 1 == kPictures);
        film.AddSound(other, 0);
        film.AddSound(sound, 1);
    }
    return film.Finish();
}

static Span<const u8> GetBytes(const std::string &file)
{
    return {reinterpret_cast<const u8 *>(file.data()), static_cast<u32>(file.size())};
}

TEST(Films, AreReadAsTheyWereWritten)
{
    const std::string file = MakeFilm();
    FilmReader film;
    ASSERT_TRUE(film.Open(GetBytes(file), 3)) << "there are only two tracks: the last one is taken";
    const FilmFormat &format = film.GetFormat();
    EXPECT_EQ(format.mSoundTracks, 2u);
    EXPECT_EQ(format.mWidth, kSize);
    EXPECT_EQ(format.mHeight, kSize);
    EXPECT_FLOAT_EQ(format.mDuration, 2);
    ASSERT_EQ(format.mChannels, 2u);

    std::vector<u8> pixels(4 * kSize * kSize);
    for (u32 picture = 0; picture < 2 * kRate; ++picture)
    {
        EXPECT_FLOAT_EQ(film.GetPictureTime(), static_cast<f32>(picture) / kRate);
        ASSERT_TRUE(film.ReadPicture(pixels.data()));
        EXPECT_NEAR(pixels[2000], MakePicture(picture)[2000], 8) << picture;
        EXPECT_NEAR(pixels[2001], 40, 8);
    }
    EXPECT_FALSE(film.ReadPicture(pixels.data()));

    DynamicArray<i16> sound;
    while (film.ReadSound(sound))
    {
    }
    EXPECT_NEAR(sound.GetCount(), 2 * 2 * 24000, 2000);
    u32 crossings = 0;
    f64 right = 0;
    for (u32 frame = 1; frame < sound.GetCount() / 2; ++frame)
    {
        crossings += sound[2 * frame - 2] < 0 && sound[2 * frame] >= 0;
        right = std::fmax(right, std::abs(sound[2 * frame + 1]));
    }
    EXPECT_NEAR(crossings, 880, 10);
    EXPECT_LT(right, 600);

    FilmReader other;
    ASSERT_TRUE(other.Open(GetBytes(file), 0));
    sound.TruncateArray(0);
    ASSERT_TRUE(other.ReadSound(sound) && other.ReadSound(sound));
    for (u32 frame = 0; frame < sound.GetCount() / 2; ++frame)
    {
        EXPECT_LT(std::abs(sound[2 * frame]), 600);
    }

    film.Seek(1.5f);
    EXPECT_FLOAT_EQ(film.GetPictureTime(), 1.5f);
    ASSERT_TRUE(film.ReadPicture(pixels.data()));
    EXPECT_NEAR(pixels[2000], MakePicture(30)[2000], 8);
    sound.TruncateArray(0);
    while (film.ReadSound(sound))
    {
    }
    EXPECT_NEAR(sound.GetCount(), 24000, 4000);
}

/// With the largest films that the game supports, and pictures that change everywhere.
TEST(Films, DISABLED_HowFastTheyAreDecoded)
{
    constexpr u32 kWidth = 1280, kHeight = 544, kPictures = 50;
    FilmWriter writer({.mWidth = kWidth, .mHeight = kHeight});
    std::vector<u8> pixels(4 * kWidth * kHeight);
    for (u32 picture = 0; picture < kPictures; ++picture)
    {
        for (u32 pixel = 0; pixel < kWidth * kHeight; ++pixel)
        {
            const u32 x = pixel % kWidth + 5 * picture, y = pixel / kWidth;
            pixels[4 * pixel] = static_cast<u8>(128 + 90 * std::sin(0.03 * x) * std::cos(0.05 * y));
            pixels[4 * pixel + 1] = static_cast<u8>((x * 7 ^ y * 3) % 64 + 60);
        }
        writer.AddPicture(pixels.data(), picture + 1 == kPictures);
    }
    const std::string file = writer.Finish();
    FilmReader film;
    ASSERT_TRUE(film.Open(GetBytes(file), 0));
    const auto start = std::chrono::steady_clock::now();
    while (film.ReadPicture(pixels.data()))
    {
    }
    const std::chrono::duration<f64, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("%.1f ms a picture, %.0f KB a second\n", time.count() / kPictures, f64(file.size()) / 2000);
}

TEST(Films, DamageDoesNoHarm)
{
    const std::string file = MakeFilm();
    std::vector<u8> pixels(4 * 4096 * 16);
    const auto tryToPlay = [&](const std::string &bytes)
    {
        FilmReader film;
        u32 pictures = 0;
        if (film.Open(GetBytes(bytes), 0) && film.GetFormat().mWidth <= kSize && film.GetFormat().mHeight <= kSize)
        {
            DynamicArray<i16> sound;
            while (film.ReadPicture(pixels.data()) && pictures < 200)
            {
                ++pictures;
                film.ReadSound(sound);
            }
        }
        return pictures;
    };
    EXPECT_EQ(tryToPlay(file), 2 * kRate);
    EXPECT_EQ(tryToPlay(""), 0u);
    EXPECT_EQ(tryToPlay("This is no film, and never will be one."), 0u);
    EXPECT_EQ(tryToPlay(file.substr(0, 200)), 0u);
    const u32 half = tryToPlay(file.substr(0, file.size() / 2));
    EXPECT_LT(half, 2 * kRate);
    u32 seed = 1;
    for (u32 attempt = 0; attempt < 60; ++attempt)
    {
        std::string damaged = file;
        for (u32 fault = 0; fault <= attempt % 6; ++fault)
        {
            seed = seed * 1664525 + 1013904223;
            damaged[seed % (attempt % 2 ? 4000 : damaged.size())] ^= static_cast<char>(1 << (seed >> 28));
        }
        tryToPlay(damaged); // pages with a wrong sum are left out
    }
}
}
