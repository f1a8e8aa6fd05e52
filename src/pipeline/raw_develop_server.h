// Develops RAW data. CZelRawDevelopServer holds what all of them do in the same way: they cut the asked area out of the
// decoded data, run the graph for the kind of work and the camera on it, and replay the removal of dust. The classes
// below differ in their graphs and in the areas that they take.
#pragma once

#include "pipeline/develop_server.h"
#include "pipeline/graphs.h"

class CZelRawDevelopServer : public CZelDevelopServer {
 public:
  using CZelDevelopServer::CZelDevelopServer;

 protected:
  // Two graphs for one kind of work; the newest group of cameras has its own.
  struct GraphPair {
    const zel::Graph &usual, &newest;
  };
  struct Graphs {
    GraphPair normal, composite1st, composite2nd, fast1st, fast2nd;
  };
  virtual const Graphs& graphs() const = 0;

  // The first stage of a composite ends where pictures can be put together.
  virtual Image Develop(const Work& work, bool composite);
  Image ProcessNormal(const Work& work) final { return Develop(work, false); }
  Image ProcessExpComposite(const Work& work) final;
  Image ProcessFastPreview(const Work& work) override;
  Image ProcessCopyStamp(const Work& work) override;
  Image ProcessPartAdjustment(const Work& work) override;

  Image RunGraph(const GraphPair& pair, CZelImage& source) const;
  Image CropAndRun(const Work& work, const GraphPair& pair) const;
  // What an earlier stage made and the host hands back, as the graphs read it: planes of 16 bits. Throws 7 for a
  // picture without colours.
  Image StagedInput(CZelImage& input) const;
  // Both stages of a fast preview for work that goes on from there, without the removal of dust.
  Image RunBothStages(const Work& work, bool decoded);
  // Of a preview, without the dust deletion.
  Image RunSecondStage(const Work& work);

  // What the second stage of a fast preview takes out of the first one's picture.
  virtual Image CropForSecondStage(const Work& work, CZelImage& input);
  // Of a decoded source against the size that the file tells.
  virtual double ScaleOfDecoded(const CZelImage&) const { return 1; }
};

// At full size.
class CZelDevelopServerRawFullview final : public CZelRawDevelopServer {
 public:
  using CZelRawDevelopServer::CZelRawDevelopServer;

 protected:
  const Graphs& graphs() const override;
  Image Develop(const Work& work, bool composite) override;
  Image ProcessCVX(const Work& work) override;
};

// At half of the size and less.
class CZelDevelopServerRawReductionImage final : public CZelRawDevelopServer {
 public:
  using CZelRawDevelopServer::CZelRawDevelopServer;

 protected:
  const Graphs& graphs() const override;
  double GetOutputScale() const override;
  Image ProcessCopyStamp(const Work& work) override;
  Image ProcessPartAdjustment(const Work& work) override;
  Image CropForSecondStage(const Work& work, CZelImage& input) override;
};

// The small picture in colour that RAW files hold.
class CZelDevelopServerRawThumbnail final : public CZelRawDevelopServer {
 public:
  using CZelRawDevelopServer::CZelRawDevelopServer;

 protected:
  const Graphs& graphs() const override;
  Image ProcessRGBHistogram(const Work& work) override;
  Image ProcessCopyStamp(const Work&) override { return NotProvided(); }
  Image ProcessPartAdjustment(const Work&) override { return NotProvided(); }
  double ScaleOfDecoded(const CZelImage& decoded) const override;
};

// RAW data that the camera stored at a reduced size, as luminance and colour differences.
class CZelDevelopServerSmallRaw final : public CZelRawDevelopServer {
 public:
  using CZelRawDevelopServer::CZelRawDevelopServer;

 protected:
  const Graphs& graphs() const override;
  Image ProcessCopyStamp(const Work& work) override;
  Image ProcessRAWHistogram(const Work& work) override;
};
