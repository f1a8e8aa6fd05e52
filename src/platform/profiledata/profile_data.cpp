/*
 * Writes and reads colour profiles that hold a change of RGB colours as a grid, and converts
 * between RGB spaces made of a matrix and a curve. MakeProfileData samples a change into the grid,
 * packs it with the space's curve and matrix into one tag, and ends the fixed-size result with a
 * checksum. MergeProfileData accepts either a plain RGB profile, whose space RgbSpace::Read
 * yields, or an earlier result, whose space and grid are taken back out once the checksum has
 * matched. Writer and reader share the offsets in GridTagLayout, so neither side can change its
 * layout alone.
 */
#include "platform/profiledata/profile_data.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>

#include "base/colour_cube.h"
#include "base/matrix.h"
#include "base/numbers.h"

namespace zel {
namespace {

constexpr int32_t kPoints = ColourCube::kPoints, kOne = 65536;
constexpr std::array<int32_t, 3> kWhite{0xF6D6, kOne, 0xD32D};  // D50

// The first letter ends up in the highest byte, so a big-endian write puts the letters in reading
// order: "RGB " is 0x52474220.
constexpr uint32_t Tag(std::string_view name) {
  uint32_t tag = 0;
  for (const char letter : name) tag = tag << 8 | static_cast<uint8_t>(letter);
  return tag;
}

constexpr size_t kHeaderBytes = 128, kTagEntryBytes = 12;
constexpr size_t kTypeBytes = 8;  // every tag begins with its type and a word of zeros

// Empty when the profile has none.
ByteView FindTag(ByteView profile, std::string_view name) {
  // Without a limit, a damaged count could make the loop run through billions of entries.
  constexpr uint32_t kMostTags = 100;
  const ByteView icc = profile.WithOrder(ByteOrder::Big);
  const uint32_t count = std::min(icc.GetOr<uint32_t>(kHeaderBytes, 0), kMostTags);
  for (size_t i = 0; i < count; ++i) {
    const ByteView entry = icc.Part(kHeaderBytes + sizeof count + i * kTagEntryBytes);
    if (Field<uint32_t, 0>::Read(entry) == Tag(name))
      return icc.Part(Field<uint32_t, 4>::Read(entry), Field<uint32_t, 8>::Read(entry));
  }
  return {};
}

enum CurveFormula : uint16_t { kPlainGamma = 0, kGammaWithStraightStart = 3 };

std::optional<RgbSpace::Curve> ReadCurve(ByteView tag) {
  const uint32_t type = Field<uint32_t, 0>::Read(tag);
  // A "curv" tag with one entry holds a gamma in 8.8, and times 256 makes it 16.16: 0x0180, which
  // is 1.5, becomes 0x18000. With d at 0 the power covers every code from 0 up.
  if (type == Tag("curv") && Field<uint32_t, kTypeBytes>::Read(tag) == 1)
    return RgbSpace::Curve{Field<uint16_t, kTypeBytes + 4>::Read(tag) * 256, kOne, 0, 0, 0};
  if (type != Tag("para")) return {};
  const auto value = [&](size_t i) { return tag.GetOr<int32_t>(kTypeBytes + 4 + 4 * i, 0); };
  const uint16_t formula = Field<uint16_t, kTypeBytes>::Read(tag);
  if (formula == kPlainGamma) return RgbSpace::Curve{value(0), kOne, 0, 0, 0};
  if (formula != kGammaWithStraightStart) return {};
  return RgbSpace::Curve{value(0), value(1), value(2), value(3), value(4)};
}

struct ToneFormula {
  double gamma, a, b, c, d;

  explicit ToneFormula(const RgbSpace::Curve& stored)
      : gamma(Real(stored.gamma)), a(Real(stored.a)), b(Real(stored.b)), c(Real(stored.c)), d(Real(stored.d)) {}
  static double Real(int32_t fixed) { return static_cast<double>(fixed) / kOne; }

  // The floor of 0 keeps a negative base from pow, which would give NaN for a fractional gamma.
  double Light(double code) const { return code >= d ? std::pow(std::max(a * code + b, 0.0), gamma) : c * code; }
  // The branches part at c * d, the light that the straight piece reaches at code d. A plain gamma
  // has c and d at 0, so light from 0 up takes the power and is not divided by c.
  double Code(double light) const { return light < c * d ? light / c : (std::pow(light, 1 / gamma) - b) / a; }
};

using Matrix = std::array<double, 9>;

Matrix MatrixOf(const RgbSpace& space) {
  Matrix matrix;
  std::ranges::transform(space.toXyz, matrix.begin(), ToneFormula::Real);
  return matrix;
}

// NaN fails the comparison as well and becomes 0.
double WithinRange(double value) { return value > 0 ? std::min(value, 1.0) : 0; }

// ---- writing ----

// Where the parts of the tag that holds the grid begin, counted from the tag.
struct GridTagLayout {
  // By these sums the matrix begins at 32 + 36 = 68, the tone curves at 68 + 48 = 116, the grid at
  // 116 + 96 = 212 and its nodes at 232. GridTag must write its parts in this order and with these
  // sizes.
  static constexpr uint32_t kStraightCurveBytes = 12, kFormulaBytes = 32, kGridHeadBytes = 20;
  static constexpr uint32_t kStraightCurves = 32;  // in front of the grid, and the same behind the matrix
  static constexpr uint32_t kMatrix = kStraightCurves + 3 * kStraightCurveBytes;
  static constexpr uint32_t kToneCurves = kMatrix + 12 * sizeof(int32_t);
  static constexpr uint32_t kGrid = kToneCurves + 3 * kFormulaBytes;
  static constexpr uint32_t kNodes = kGrid + kGridHeadBytes;
};

ByteWriter NewTag(std::string_view type) { return std::move(ByteWriter(ByteOrder::Big).Put(Tag(type)).PutZeros(4)); }

ByteWriter TextTag(std::string_view text) {
  constexpr uint32_t kRecordBytes = 12, kTextAt = 28;
  ByteWriter tag = NewTag("mluc");
  // The text begins at 28: 8 bytes of type, 8 of count and record size, 12 for the one record. Its
  // length counts bytes, so "Colour" has 12.
  tag.Put<uint32_t>(1).Put(kRecordBytes).Put(Tag("enUS")).Put(static_cast<uint32_t>(2 * text.size())).Put(kTextAt);
  for (const char letter : text) tag.Put(static_cast<uint16_t>(letter));
  return tag;
}

ByteWriter WhiteTag() {
  ByteWriter tag = NewTag("XYZ ");
  for (const int32_t value : kWhite) tag.Put(value);
  return tag;
}

ByteWriter GridTag(const RgbSpace& space, const ColourTable& table) {
  using At = GridTagLayout;
  ByteWriter tag = NewTag("mAB ");
  tag.Put<uint8_t>(3).Put<uint8_t>(3).PutZeros(2);
  tag.Put(At::kStraightCurves).Put(At::kMatrix).Put(At::kToneCurves).Put(At::kGrid).Put(At::kStraightCurves);
  // A curve with a count of 0 leaves its values as they are.
  for (int channel = 0; channel < 3; ++channel) tag.PutBytes(NewTag("curv").PutZeros(4).bytes());
  // In this tag the greatest code of X, Y and Z stands for almost 2.
  for (const int32_t value : space.toXyz) tag.Put(RoundToInt(value * 32768.0 / 65535));
  tag.PutZeros(3 * sizeof(int32_t));
  for (int channel = 0; channel < 3; ++channel) {
    const auto& [gamma, a, b, c, d] = space.curve;
    tag.PutBytes(NewTag("para").Put<uint16_t>(kGammaWithStraightStart).PutZeros(2).bytes());
    tag.Put(gamma).Put(a).Put(b).Put(c).Put(d);
  }
  tag.Put<uint8_t>(kPoints).Put<uint8_t>(kPoints).Put<uint8_t>(kPoints).PutZeros(13);
  tag.Put<uint8_t>(sizeof(uint16_t)).PutZeros(3);

  std::vector<uint8_t> nodes(table.nodes().size() * 3 * sizeof(uint16_t));
  uint8_t* to = nodes.data();
  for (const RgbColour& node : table.nodes()) {
    for (const double value : {node.red, node.green, node.blue}) {
      // The limits come before the cast, because a value beyond 16 bits would not fit. Adding 0.5
      // rounds to the nearest code: 0.5 is stored as 32768.
      StoreAs(to, static_cast<uint16_t>(WithinRange(value) * 65535 + 0.5), ByteOrder::Big);
      to += sizeof(uint16_t);
    }
  }
  return std::move(tag.PutBytes(nodes));
}

// Without a date: the same colours give the same bytes.
struct Header {
  // The fields must fill kHeaderBytes in file order, as MakeProfileData casts the struct to 32
  // words and writes each one big-endian. ReadPrimaries takes the offset of `colours` from here
  // too.
  uint32_t size = kProfileDataBytes, module = 0, version = 0x04300000;
  uint32_t deviceClass = Tag("scnr"), colours = Tag("RGB "), connection = Tag("XYZ ");
  uint32_t date[3] = {}, signature = Tag("acsp"), device[7] = {};
  std::array<int32_t, 3> white = kWhite;
  uint32_t rest[12] = {};
};

// In the last word of the padding. Other programs write the files that hold profiles, too.
constexpr size_t kChecksumAt = kProfileDataBytes - sizeof(uint32_t);

// Stops in front of the checksum's own word, so the sum is the same before and after it is stored.
uint32_t ChecksumOf(ByteView profile) {
  uint32_t sum = 2166136261;
  for (size_t at = 0; at < kChecksumAt; at += sizeof sum)
    sum = std::rotl((sum ^ profile.Get<uint32_t>(at)) * 16777619, 13);
  return sum;
}

// ---- reading what was written ----

RgbSpace SpaceOfGridTag(ByteView tag) {
  // The curve is dereferenced unchecked, so the caller must have seen ReadCurve succeed on it.
  // GridTag writes three equal curves, and the first one is enough.
  RgbSpace space{*ReadCurve(tag.Part(GridTagLayout::kToneCurves)), {}};
  // Undoes the scale of GridTag: 20000 is written as 10000 and comes back as 19999.7, rounded to
  // 20000. The stored steps are twice as coarse, so a value may return one off.
  for (size_t i = 0; i < space.toXyz.size(); ++i)
    space.toXyz[i] = RoundToInt(tag.Get<int32_t>(GridTagLayout::kMatrix + i * sizeof(int32_t)) * 65535.0 / 32768);
  return space;
}

ColourTable TableOfGridTag(ByteView tag) {
  std::vector<RgbColour> nodes(ColourCube::kNodes);
  const auto value = [&](size_t i) {
    return tag.Get<uint16_t>(GridTagLayout::kNodes + i * sizeof(uint16_t)) / 65535.0;
  };
  for (size_t i = 0; i < nodes.size(); ++i) nodes[i] = {value(3 * i), value(3 * i + 1), value(3 * i + 2)};
  return {kPoints, std::move(nodes)};
}

}  // namespace

std::optional<Primaries> ReadPrimaries(ByteView profile) {
  constexpr size_t kColoursAt = offsetof(Header, colours);
  if (profile.WithOrder(ByteOrder::Big).GetOr<uint32_t>(kColoursAt, 0) != Tag("RGB ")) return {};
  Primaries primaries;
  constexpr std::string_view kPrimaries[] = {"rXYZ", "gXYZ", "bXYZ"};
  for (size_t channel = 0; channel < 3; ++channel) {
    const ByteView xyz = FindTag(profile, kPrimaries[channel]).Part(kTypeBytes);
    if (!xyz.Holds(0, 3 * sizeof(int32_t))) return {};
    // Each tag fills one column: the Y of green goes to 3 * 1 + 1 = 4.
    for (size_t axis = 0; axis < 3; ++axis) primaries[3 * axis + channel] = xyz.Get<int32_t>(axis * sizeof(int32_t));
  }
  return primaries;
}

std::optional<RgbSpace> RgbSpace::Read(ByteView profile) {
  const auto curve = ReadCurve(FindTag(profile, "rTRC"));
  const auto primaries = ReadPrimaries(profile);
  // ToneFormula::Code divides by gamma and a, so neither may be 0. With an A2B0 grid, the curve
  // and primaries alone would not describe the profile's colours.
  if (!curve || curve->gamma <= 0 || curve->a <= 0 || !primaries || !FindTag(profile, "A2B0").empty()) return {};
  const RgbSpace space{*curve, *primaries};
  // ConversionTo calls value() on this inverse, which throws when there is none.
  return MatrixInverse3x3(MatrixOf(space)) ? std::optional(space) : std::nullopt;
}

ColourChange RgbSpace::ConversionTo(const RgbSpace& other) const {
  Matrix m;
  MatrixMultiply3x3(MatrixInverse3x3(MatrixOf(other)).value().data(), MatrixOf(*this).data(), m.data());
  // The matrix and both formulas are captured by value, so the change may outlive the two spaces.
  return [m, from = ToneFormula(curve), to = ToneFormula(other.curve)](RgbColour colour) {
    const auto [r, g, b] = colour.Each([&](double code) { return from.Light(WithinRange(code)); });
    const RgbColour light{m[0] * r + m[1] * g + m[2] * b, m[3] * r + m[4] * g + m[5] * b,
                          m[6] * r + m[7] * g + m[8] * b};
    return light.Each([&](double value) { return to.Code(WithinRange(value)); });
  };
}

std::vector<uint8_t> MakeProfileData(const RgbSpace& space, const ColourChange& change) {
  const std::pair<std::string_view, ByteWriter> tags[] = {{"desc", TextTag("Colour")},
                                                          {"cprt", TextTag("None")},
                                                          {"wtpt", WhiteTag()},
                                                          {"A2B0", GridTag(space, ColourTable::Of(kPoints, change))}};
  const auto padded = [](size_t size) { return (size + 3) / 4 * 4; };
  ByteWriter icc(ByteOrder::Big);
  for (const uint32_t word : std::bit_cast<std::array<uint32_t, kHeaderBytes / 4>>(Header{})) icc.Put(word);
  icc.Put(static_cast<uint32_t>(std::size(tags)));
  // The first tag follows the header, the count and four entries: 128 + 4 + 48 = 180.
  size_t at = icc.size() + std::size(tags) * kTagEntryBytes;
  for (const auto& [name, tag] : tags) {
    // An entry holds the unpadded size, while the next offset counts the padding: the grid tag has
    // 215854 bytes and takes up 215856.
    icc.Put(Tag(name)).Put(static_cast<uint32_t>(at)).Put(static_cast<uint32_t>(tag.size()));
    at += padded(tag.size());
  }
  for (const auto& [name, tag] : tags) icc.PutBytes(tag.bytes()).PutZeros(padded(tag.size()) - tag.size());
  std::vector<uint8_t> bytes = icc.PutZeros(kProfileDataBytes - icc.size()).Take();
  // This has to come last, since the sum covers all the bytes in front of it.
  StoreAs(bytes.data() + kChecksumAt, ChecksumOf(bytes));
  return bytes;
}

std::vector<uint8_t> MergeProfileData(const ColourChange& added, ByteView base) {
  // A result of MakeProfileData has an A2B0 tag, so Read turns it down and it takes the way below.
  if (const auto space = RgbSpace::Read(base)) return MakeProfileData(*space, added);
  const ByteView tag = FindTag(base, "A2B0");
  // SpaceOfGridTag and TableOfGridTag read without a fallback, so both tests must pass before they
  // are called.
  if (!IsIntactProfileData(base) || !ReadCurve(tag.Part(GridTagLayout::kToneCurves))) return {};
  const ColourTable table = TableOfGridTag(tag);
  // The new change runs first and the old grid takes its result. The sum of both is sampled into a
  // new grid, so each merge interpolates the earlier one again.
  return MakeProfileData(SpaceOfGridTag(tag), [&](RgbColour colour) { return table(added(colour)); });
}

bool IsIntactProfileData(ByteView profile) {
  // The sum depends on how bytes form words, so the order is set here whatever view comes in.
  profile = profile.WithOrder(ByteOrder::Little);
  // The size is compared first, which keeps the reads that follow inside the data.
  return profile.size() == kProfileDataBytes && profile.Get<uint32_t>(kChecksumAt) == ChecksumOf(profile);
}

}  // namespace zel
