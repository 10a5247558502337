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
// Pictures and sound are read apart from each other, each as far as the caller wants. One thread at a time.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
struct FilmFormat
{
    u32 mWidth = 0; // pixels
    u32 mHeight = 0;
    f32 mFrameRate = 0;
    f32 mDuration = 0;    // seconds
    u32 mSoundTracks = 0; // in the file; all of the following is that of the chosen one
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

    /// The bytes stay the caller's and must stay where they are. soundTrack: the last one, when there are fewer. False
    /// for anything else than a film, and for one whose beginning is damaged.
    [[nodiscard]] bool Open(Span<const u8> file, u32 soundTrack);

    const FilmFormat &GetFormat() const { return mFormat; }

    /// The next picture, RGBA, row after row. Null: passes it over, which is quicker. False at the end.
    bool ReadPicture(u8 *pixels);
    /// What comes next of the sound, frame after frame, behind what is there. False at the end.
    bool ReadSound(DynamicArray<i16> &samples);

    /// The next picture and the next sound are those at this time.
    void Seek(f32 seconds);
    /// Of the next picture, from the beginning.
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
