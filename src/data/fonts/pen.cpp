#include "data/fonts/pen.h"

#include "core/maths/vector.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace Kovra
{
static constexpr u32 kCurveSteps = 28;
static constexpr f32 kFlareLength = 170;

namespace
{
/// A place on the way of the pen.
struct Sample
{
    PenPoint mPoint;
    f32 mWidth; // factor
};

enum class Cut : u8
{
    Automatic,
    Square, // at right angles
};

struct Stroke
{
    std::vector<Sample> mSamples;
    Cut mStartCut = Cut::Automatic;
    Cut mEndCut = Cut::Automatic;
    bool mIsStartStraight = false;
    bool mIsEndStraight = false;
    bool mIsRing = false;
};

/// Reads a drawing's commands and draws stroke by stroke.
class PenReader
{
public:
    PenReader(PenDrawing &drawing, const Pen &pen, const char *text, f32 x, f32 y)
        : mDrawing(drawing), mPen(pen), mText(text), mOffset{x, y}
    {
    }
    void Read();

private:
    char ReadCommand();
    bool HasNumber();
    f32 ReadNumber();
    PenPoint ReadPoint();

    void AddSample(const PenPoint &point, f32 width) { mStroke.mSamples.push_back({point, width}); }
    void AddCurve(const PenPoint &first, const PenPoint &second, const PenPoint &end);
    void AddArc();
    void AddDot();
    void AddRectangle();
    void AddPolygon();
    void FinishStroke();

    PenDrawing &mDrawing;
    const Pen &mPen;
    const char *mText;
    PenPoint mOffset;
    Stroke mStroke;
    f32 mWidth = 1;
};
}

static PenPoint Between(const PenPoint &a, const PenPoint &b, f32 t)
{
    return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t};
}

static f32 GetDistance(const PenPoint &a, const PenPoint &b)
{
    return std::hypot(b.x - a.x, b.y - a.y);
}

char PenReader::ReadCommand()
{
    while (*mText == ' ' || *mText == '\n')
    {
        ++mText;
    }
    return *mText ? *mText++ : '\0';
}

bool PenReader::HasNumber()
{
    while (*mText == ' ' || *mText == '\n')
    {
        ++mText;
    }
    return *mText == '-' || (*mText >= '0' && *mText <= '9');
}

f32 PenReader::ReadNumber()
{
    char *end;
    const f32 value = std::strtof(mText, &end);
    mText = end;
    return value;
}

PenPoint PenReader::ReadPoint()
{
    const f32 x = ReadNumber();
    const f32 y = ReadNumber();
    return {x + mOffset.x, y + mOffset.y};
}

void PenReader::AddCurve(const PenPoint &first, const PenPoint &second, const PenPoint &end)
{
    const Sample start = mStroke.mSamples.back();
    for (u32 step = 1; step <= kCurveSteps; ++step)
    {
        const f32 t = static_cast<f32>(step) / kCurveSteps;
        const PenPoint a = Between(start.mPoint, first, t);
        const PenPoint b = Between(first, second, t);
        const PenPoint c = Between(second, end, t);
        AddSample(Between(Between(a, b, t), Between(b, c, t), t), start.mWidth + (mWidth - start.mWidth) * t);
    }
}

void PenReader::AddArc()
{
    const PenPoint centre = ReadPoint();
    const f32 radiusX = ReadNumber();
    const f32 radiusY = ReadNumber();
    const f32 from = ReadNumber();
    const f32 to = ReadNumber();
    const u32 steps = 12 + static_cast<u32>(std::fabs(to - from) / 5);
    mStroke.mIsRing = std::fabs(to - from) >= 360;
    for (u32 step = 0; step <= steps; ++step)
    {
        const f32 angle = (from + (to - from) * static_cast<f32>(step) / static_cast<f32>(steps)) * kPi / 180;
        AddSample({centre.x + radiusX * std::cos(angle), centre.y + radiusY * std::sin(angle)}, mWidth);
    }
}

void PenReader::AddDot()
{
    const PenPoint centre = ReadPoint();
    const f32 radiusX = ReadNumber();
    const f32 radiusY = ReadNumber();
    Contour contour;
    for (u32 step = 0; step < 48; ++step)
    {
        const f32 angle = static_cast<f32>(step) * kPi / 24;
        contour.push_back({centre.x + radiusX * std::cos(angle), centre.y + radiusY * std::sin(angle)});
    }
    mDrawing.push_back({{contour}});
}

void PenReader::AddRectangle()
{
    const PenPoint a = ReadPoint();
    const PenPoint b = ReadPoint();
    const f32 radius = ReadNumber();
    const PenPoint middle = Between(a, b, 0.5f);
    const PenPoint half = {std::fabs(b.x - a.x) / 2 - radius, std::fabs(b.y - a.y) / 2 - radius};
    Contour contour;
    for (u32 step = 0; step < 48; ++step)
    {
        const f32 angle = (static_cast<f32>(step) + 0.5f) * kPi / 24;
        const PenPoint corner = {std::cos(angle) > 0 ? half.x : -half.x, std::sin(angle) > 0 ? half.y : -half.y};
        contour.push_back(
            {middle.x + corner.x + radius * std::cos(angle), middle.y + corner.y + radius * std::sin(angle)});
    }
    mDrawing.push_back({{contour}});
}

void PenReader::AddPolygon()
{
    Contour contour;
    while (HasNumber())
    {
        contour.push_back(ReadPoint());
    }
    mDrawing.push_back({{contour}});
}

/// Unit vector along the way at a sample.
static PenPoint GetDirection(const Stroke &stroke, u32 index)
{
    const std::vector<Sample> &samples = stroke.mSamples;
    const u32 last = static_cast<u32>(samples.size()) - 1;
    const u32 before = index > 0 ? index - 1 : stroke.mIsRing ? last - 1 : 0;
    const u32 after = index < last ? index + 1 : stroke.mIsRing ? 1 : last;
    const PenPoint &a = samples[before].mPoint;
    const PenPoint &b = samples[after].mPoint;
    const f32 length = std::max(GetDistance(a, b), 1e-3f);
    return {(b.x - a.x) / length, (b.y - a.y) / length};
}

/// Makes an end level or upright: what goes beyond is pushed back along the stroke, and the last corners reach it.
static void CutEnd(Contour &side, bool isStart, const PenPoint &end, const PenPoint &outwards)
{
    const bool isLevel = std::fabs(outwards.y) > 0.4f * std::fabs(outwards.x);
    const size_t last = side.size() - 1;
    for (size_t i = 0; i <= last; ++i)
    {
        PenPoint &corner = side[isStart ? i : last - i];
        const f32 way = isLevel ? (end.y - corner.y) / outwards.y : (end.x - corner.x) / outwards.x;
        if (way < 0 || i == 0)
        {
            corner = {corner.x + outwards.x * way, corner.y + outwards.y * way};
        }
        else if (i > 1)
        {
            return;
        }
    }
}

void PenReader::FinishStroke()
{
    const std::vector<Sample> &samples = mStroke.mSamples;
    const u32 count = static_cast<u32>(samples.size());
    if (count >= 2)
    {
        std::vector<f32> ways = {0};
        for (u32 i = 1; i < count; ++i)
        {
            ways.push_back(ways.back() + GetDistance(samples[i - 1].mPoint, samples[i].mPoint));
        }
        const auto flare = [this](bool isFlared, f32 distance)
        {
            const f32 nearness = std::max(1 - distance / kFlareLength, 0.0f);
            return isFlared ? mPen.mFlare * nearness * nearness : 0;
        };
        Contour left;
        Contour right;
        for (u32 i = 0; i < count; ++i)
        {
            const PenPoint direction = GetDirection(mStroke, i);
            const f32 upright = direction.y * direction.y;
            const f32 half =
                (mPen.mUpright * upright + mPen.mLevel * (1 - upright)) / 2 * samples[i].mWidth *
                (1 + flare(mStroke.mIsStartStraight, ways[i]) + flare(mStroke.mIsEndStraight, ways.back() - ways[i]));
            const PenPoint &point = samples[i].mPoint;
            left.push_back({point.x - direction.y * half, point.y + direction.x * half});
            right.push_back({point.x + direction.y * half, point.y - direction.x * half});
        }
        for (Contour *side : {&left, &right})
        {
            if (mStroke.mIsStartStraight && mStroke.mStartCut == Cut::Automatic)
            {
                const PenPoint direction = GetDirection(mStroke, 0);
                CutEnd(*side, true, samples.front().mPoint, {-direction.x, -direction.y});
            }
            if (mStroke.mIsEndStraight && mStroke.mEndCut == Cut::Automatic)
            {
                CutEnd(*side, false, samples.back().mPoint, GetDirection(mStroke, count - 1));
            }
        }
        std::reverse(left.begin(), left.end());
        if (mStroke.mIsRing)
        {
            mDrawing.push_back({{right, left}});
        }
        else
        {
            right.insert(right.end(), left.begin(), left.end());
            mDrawing.push_back({{right}});
        }
    }
    mStroke = {};
}

void PenReader::Read()
{
    while (const char command = ReadCommand())
    {
        switch (command)
        {
        case 'M':
            FinishStroke();
            AddSample(ReadPoint(), mWidth);
            break;
        case 'L':
        {
            const Sample start = mStroke.mSamples.back();
            const PenPoint end = ReadPoint();
            mStroke.mIsStartStraight |= mStroke.mSamples.size() == 1;
            // Enough points for the widening ends.
            for (u32 step = 1; step <= 16; ++step)
            {
                const f32 t = static_cast<f32>(step) / 16;
                AddSample(Between(start.mPoint, end, t), start.mWidth + (mWidth - start.mWidth) * t);
            }
            mStroke.mIsEndStraight = true;
            break;
        }
        case 'C':
        {
            const PenPoint first = ReadPoint();
            const PenPoint second = ReadPoint();
            AddCurve(first, second, ReadPoint());
            mStroke.mIsEndStraight = false;
            break;
        }
        case 'E':
            FinishStroke();
            AddArc();
            mStroke.mIsEndStraight = false;
            break;
        case 'W':
            mWidth = ReadNumber() / 100;
            break;
        case 'P':
            (mStroke.mSamples.size() > 1 ? mStroke.mEndCut : mStroke.mStartCut) = Cut::Square;
            break;
        case 'D':
            FinishStroke();
            AddDot();
            break;
        case 'R':
            FinishStroke();
            AddRectangle();
            break;
        case 'F':
            FinishStroke();
            AddPolygon();
            break;
        default:
            break;
        }
    }
    FinishStroke();
}

void DrawWithPen(PenDrawing &drawing, const Pen &pen, const char *commands, f32 x, f32 y)
{
    PenReader(drawing, pen, commands, x, y).Read();
}

void AddDrawing(PenDrawing &drawing, const PenDrawing &part, f32 scale, f32 x, f32 y)
{
    for (PenShape shape : part)
    {
        for (Contour &contour : shape.mContours)
        {
            for (PenPoint &point : contour)
            {
                point = {point.x * scale + x, point.y * scale + y};
            }
        }
        drawing.push_back(std::move(shape));
    }
}

/// Where the contours of a shape cross a level line, with the direction.
struct Crossing
{
    f32 mX;
    i32 mTurn;
};

static std::vector<Crossing> FindCrossings(const PenShape &shape, f32 y)
{
    std::vector<Crossing> crossings;
    for (const Contour &contour : shape.mContours)
    {
        const PenPoint *before = &contour.back();
        for (const PenPoint &point : contour)
        {
            if ((before->y <= y) != (point.y <= y))
            {
                const f32 t = (y - before->y) / (point.y - before->y);
                crossings.push_back({before->x + (point.x - before->x) * t, point.y > before->y ? 1 : -1});
            }
            before = &point;
        }
    }
    std::sort(crossings.begin(), crossings.end(), [](const Crossing &a, const Crossing &b) { return a.mX < b.mX; });
    return crossings;
}

static bool IsInside(const PenDrawing &shapes, const PenPoint &place)
{
    return std::any_of(shapes.begin(),
                       shapes.end(),
                       [&place](const PenShape &shape)
                       {
                           i32 turns = 0;
                           for (const Contour &contour : shape.mContours)
                           {
                               const PenPoint *a = &contour.back();
                               for (const PenPoint &b : contour)
                               {
                                   if ((a->y <= place.y) != (b.y <= place.y) &&
                                       a->x + (b.x - a->x) * (place.y - a->y) / (b.y - a->y) <= place.x)
                                   {
                                       turns += b.y > a->y ? 1 : -1;
                                   }
                                   a = &b;
                               }
                           }
                           return turns != 0;
                       });
}

/// Strokes cover parts of each other's edges: those have black on both sides.
static bool IsEdge(const PenDrawing &shapes, const PenPoint &a, const PenPoint &b)
{
    const PenPoint middle = Between(a, b, 0.5f);
    const f32 scale = 0.02f / std::max(GetDistance(a, b), 1e-3f);
    const PenPoint aside = {(b.y - a.y) * scale, (a.x - b.x) * scale};
    return IsInside(shapes, {middle.x + aside.x, middle.y + aside.y}) !=
           IsInside(shapes, {middle.x - aside.x, middle.y - aside.y});
}

namespace
{
/// Fills in distances in texels.
class FieldMaker
{
public:
    FieldMaker(u32 width, u32 height, f32 reach)
        : mWidth(width), mHeight(height), mReach(reach), mDistances(width * height, reach), mInside(width * height)
    {
    }

    void Fill(const PenShape &shape);
    void AddEdge(const PenPoint &a, const PenPoint &b);
    DistanceField Finish() const;

private:
    u32 mWidth;
    u32 mHeight;
    f32 mReach;
    std::vector<f32> mDistances;
    std::vector<bool> mInside;
};
}

void FieldMaker::Fill(const PenShape &shape)
{
    for (u32 row = 0; row < mHeight; ++row)
    {
        const std::vector<Crossing> crossings = FindCrossings(shape, static_cast<f32>(row) + 0.5f);
        i32 turns = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i)
        {
            turns += crossings[i].mTurn;
            const f32 start = std::ceil(std::max(crossings[i].mX - 0.5f, 0.0f));
            for (u32 x = static_cast<u32>(start);
                 turns != 0 && x < mWidth && static_cast<f32>(x) + 0.5f < crossings[i + 1].mX;
                 ++x)
            {
                mInside[row * mWidth + x] = true;
            }
        }
    }
}

void FieldMaker::AddEdge(const PenPoint &a, const PenPoint &b)
{
    const auto clampTo = [](f32 value, u32 size)
    { return static_cast<u32>(std::clamp(value, 0.0f, static_cast<f32>(size))); };
    const u32 left = clampTo(std::min(a.x, b.x) - mReach, mWidth);
    const u32 right = clampTo(std::max(a.x, b.x) + mReach + 1, mWidth);
    const u32 top = clampTo(std::min(a.y, b.y) - mReach, mHeight);
    const u32 bottom = clampTo(std::max(a.y, b.y) + mReach + 1, mHeight);
    const PenPoint edge = {b.x - a.x, b.y - a.y};
    const f32 lengthSquared = std::max(edge.x * edge.x + edge.y * edge.y, 1e-6f);
    for (u32 y = top; y < bottom; ++y)
    {
        for (u32 x = left; x < right; ++x)
        {
            const PenPoint to = {static_cast<f32>(x) + 0.5f - a.x, static_cast<f32>(y) + 0.5f - a.y};
            const f32 t = std::clamp((to.x * edge.x + to.y * edge.y) / lengthSquared, 0.0f, 1.0f);
            const f32 dx = to.x - edge.x * t;
            const f32 dy = to.y - edge.y * t;
            f32 &distance = mDistances[y * mWidth + x];
            distance = std::min(distance, std::sqrt(dx * dx + dy * dy));
        }
    }
}

DistanceField FieldMaker::Finish() const
{
    DistanceField field = {mWidth, mHeight, std::vector<u8>(mWidth * mHeight)};
    for (u32 i = 0; i < mWidth * mHeight; ++i)
    {
        const f32 distance = mInside[i] ? mDistances[i] : -mDistances[i];
        field.mTexels[i] = static_cast<u8>(std::lround(127.5f + 127.5f * distance / mReach));
    }
    return field;
}

DistanceField MakeDistanceField(const PenDrawing &drawing, u32 width, u32 height, f32 left, f32 top, f32 unit,
                                f32 reach)
{
    PenDrawing shapes; // in texels, upwards from the upper edge
    AddDrawing(shapes, drawing, 1 / unit, -left / unit, -top / unit);
    for (PenShape &shape : shapes)
    {
        for (Contour &contour : shape.mContours)
        {
            for (PenPoint &point : contour)
            {
                point.y = -point.y;
            }
        }
    }
    FieldMaker maker(width, height, reach / unit);
    for (const PenShape &shape : shapes)
    {
        maker.Fill(shape);
        for (const Contour &contour : shape.mContours)
        {
            const PenPoint *before = &contour.back();
            for (const PenPoint &point : contour)
            {
                const u32 pieces = 1 + static_cast<u32>(GetDistance(*before, point));
                for (u32 piece = 0; piece < pieces; ++piece)
                {
                    const PenPoint a = Between(*before, point, static_cast<f32>(piece) / static_cast<f32>(pieces));
                    const PenPoint b = Between(*before, point, static_cast<f32>(piece + 1) / static_cast<f32>(pieces));
                    if (IsEdge(shapes, a, b))
                    {
                        maker.AddEdge(a, b);
                    }
                }
                before = &point;
            }
        }
    }
    return maker.Finish();
}
}
