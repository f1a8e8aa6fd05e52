// Steps between the three forms in which RAW pictures travel: red, green and blue; the same with a luma channel of its
// own (kZelColorModel_RGBPlus); luma with a blue and a red difference, both signed (kZelColorModel_Three).
// Every step makes a new picture with 16 bits and answers 224 for an input of another form, 7 for one of 8 bits.
#pragma once

#include <array>
#include <optional>

#include "step/step.h"

class CZelColorModelStep : public CZelBaseProc {
 protected:
  struct Rows {
    const uint16_t* in[4];
    uint16_t* out[4];
    int32_t width;
  };
  // `from` 0: any form.
  CZelColorModelStep(zel::ZelRef<CZelPropertyServer> server, uint32_t kind, uint32_t from, uint32_t to);

  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  virtual void Convert(const Rows& rows) const = 0;

 private:
  const uint32_t from_, to_;
};

// Hands on an input that has a luma channel already.
class CZelRGB2RGBYProc final : public CZelColorModelStep {
 public:
  explicit CZelRGB2RGBYProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;
  void Convert(const Rows& rows) const override;
};

class CZelRGB2YUVProc final : public CZelColorModelStep {
 public:
  explicit CZelRGB2YUVProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  void Convert(const Rows& rows) const override;
};

class CZelYUV2RGBYProc final : public CZelColorModelStep {
 public:
  explicit CZelYUV2RGBYProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  void Convert(const Rows& rows) const override;
};

// Takes the brightness from the luma channel, so what steps did to that shows in the colours.
class CZelRGBY2RGBProc final : public CZelColorModelStep {
 public:
  explicit CZelRGBY2RGBProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  void Convert(const Rows& rows) const override;
};

namespace zel {

// How the luma and differences that the RAW recipe leaves become red, green and blue in a run.
class RecipedColours {
 public:
  explicit RecipedColours(CZelPropertyServer& run);
  void Convert(const uint16_t* y, const uint16_t* u, const uint16_t* v, uint16_t* r, uint16_t* g, uint16_t* b,
               int32_t width) const;

 private:
  enum class Way { Usual, Lifted, Matrix } way_ = Way::Usual;
  std::array<double, 9> matrix_{};  // of HDR pictures
};

}  // namespace zel

// Behind the RAW recipe, which leaves luma and differences in the places of red, green and blue.
class CZelRecipedYUV2RGBProc final : public CZelColorModelStep {
 public:
  explicit CZelRecipedYUV2RGBProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  ZelError Prepare(CZelImage* input) override;
  void Convert(const Rows& rows) const override;

  std::optional<zel::RecipedColours> colours_;
};
