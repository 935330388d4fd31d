// On which side of a split the points of a face lie.
#pragma once

#include "basalt/Codes.h"
#include "topology/PntWithinState.h"

class Face;
class Surface;

inline PntWithinState getOtherSide(PntWithinState side) {
  if (side == PNT_ON_BOUNDARY) return side;
  return side == PNT_OUTSIDE ? PNT_INSIDE : PNT_OUTSIDE;
}

// What is outside goes to the second piece, what is inside to the first.
class SplitFaceCallback {
 public:
  explicit SplitFaceCallback(bool flipSides) : m_flipSides(flipSides) {}

  bool flipSides() const { return m_flipSides; }
  virtual Err getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const = 0;

 protected:
  SplitFaceCallback(SplitFaceCallback const&) = default;
  SplitFaceCallback& operator=(SplitFaceCallback const&) = default;
  ~SplitFaceCallback() = default;  // never deleted through this class

  bool m_flipSides;
};

// Split by a surface: outside is where its normal points.
class SplitFaceWithSurfaceCallback : public SplitFaceCallback {
 public:
  SplitFaceWithSurfaceCallback(Face const* face, Surface const* surface, bool flipSides)
      : SplitFaceCallback(flipSides), m_pFace(face), m_pSurface(surface) {}
  explicit SplitFaceWithSurfaceCallback(bool flipSides) : SplitFaceCallback(flipSides) {}

  Surface const* getSurface() const { return m_pSurface; }
  Err getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const override;

 protected:
  Face const* m_pFace = nullptr;
  Surface const* m_pSurface = nullptr;
};

// Where a point lies beside the line u = value (direction 0) or v = value (direction 1): outside is above the value.
PntWithinState getPointPositionWithRespectToIsoline(double const* uv, int dir, double value);

// Split along such a line of the face's parameters. The answer is the same whether the sides are flipped or not.
class SplitFaceWithIsoSurfaceCallback : public SplitFaceWithSurfaceCallback {
 public:
  SplitFaceWithIsoSurfaceCallback(Face const* face, Surface const* surface, int dir, double value, bool flipSides);
  explicit SplitFaceWithIsoSurfaceCallback(bool flipSides) : SplitFaceWithSurfaceCallback(flipSides) {}

  bool constructedOk() const { return m_constructedOK; }
  Err getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const override;

 private:
  int m_dir = 0;
  double m_value = 0;
  bool m_constructedOK = false;
};
