// Labels for the pixels of a face or surface.
#pragma once

#include "basalt/planar/PixelGrid.h"
#include "faceops/queries/FaceContainmentAnalyzer.h"

class Surface;
class SurfaceUVLabeler;

// Gives each pixel the label that a host's labeler gives to its centre. Pixels with their centre outside the face have the
// label -1.
//
// domain: low and high corner of the rectangle that is cut into pixels; null: the envelope of the surface. offset: moves
// the sampled points away from the centres, by up to half a pixel, in pixels. After bad input every getLabel fails.
//
// Neither the face nor the labeler may change or go meanwhile. Each thread needs an object of its own.
class SurfacePixelLabeler : public PixelLabeler {
 public:
  SurfacePixelLabeler(int const numPixels[2], Face const* face, SurfaceUVLabeler const& uvLabeler,
                      double (*domain)[2] = nullptr, double* offset = nullptr);
  SurfacePixelLabeler(int const numPixels[2], Surface const* surface, SurfaceUVLabeler const& uvLabeler,
                      double (*domain)[2] = nullptr, double* offset = nullptr);

  Err getLabel(int const pixel[2], int* label) const override;
  // How often a pixel inside was asked for.
  int getNumPixelsInFaceOrSurface() const { return m_numPixelsInFaceOrSurface; }

 private:
  Err initialize(int const numPixels[2], Face const* face, Surface const* surface, double const (*domain)[2],
                 double const* offset);

  Owner<FaceContainmentAnalyzer> m_oFaceContainmentAnalyzer;  // null: every pixel lies inside
  PlanarPixelGrid m_pixelGrid;
  SurfaceUVLabeler const* m_pUVLabeler;
  mutable int m_numPixelsInFaceOrSurface = 0;
  UV m_uvOffset;
  bool m_isInitialized = false;
};
