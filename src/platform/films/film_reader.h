#pragma once

// Films: Ogg files with pictures in Theora and, if they have sound, one or more tracks in Vorbis.
//
//     FilmReader film;
//     if (film.Open(bytes, 0))
//     {
//         while (film.ReadPicture(pixels)) ...
//         while (film.ReadSound(samples)) ...
//     }
//
// Pictures and sound are read independently, each as far as the caller wants. One thread at a time.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct FilmFormat
{
    u32 mWidth = 0; // pixels
    u32 mHeight = 0;
    f32 mFrameRate = 0;
    f32 mDuration = 0;    // seconds
    u32 mSoundTracks = 0; // in the file; all values below are those of the chosen one
    u32 mChannels = 0;    // 0: silent
    u32 mSampleRate = 0;
};

class FilmReader
{
public:
    FilmReader();
    ~FilmReader();
    FilmReader(const FilmReader &) = delete;
    FilmReader &operator=(const FilmReader &) = delete;

    /// Doesn't copy the bytes: they must stay valid. soundTrack: if there are fewer, the last one is used. Returns
    /// false if the file is no film or its beginning is damaged.
    [[nodiscard]] bool Open(Span<const u8> file, u32 soundTrack);

    const FilmFormat &GetFormat() const { return mFormat; }

    /// Reads the next picture as RGBA, row by row. Null skips it, which is faster. Returns false at the end.
    bool ReadPicture(u8 *pixels);
    /// Appends the next samples, frame by frame. Returns false at the end.
    bool ReadSound(DynamicArray<i16> &samples);

    /// Continues pictures and sound at this time.
    void Seek(f32 seconds);
    /// Time of the next picture, in seconds from the beginning.
    f32 GetPictureTime() const { return static_cast<f32>(mPicture) / mFormat.mFrameRate; }

private:
    struct Decoder;

    bool FindStreams(u32 soundTrack);
    void Rewind();

    Decoder *mDecoder;
    FilmFormat mFormat;
    u32 mPicture = 0; // number of the next one
};
}
