#include "faceops/queries/SurfacePixelLabeler.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/IsFaceBoundaryUVRectOptions.h"
#include "faceops/queries/SurfaceUVLabeler.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfacePixelLabeler";

static char const BAD_INPUT[] = "Invalid input for SurfacePixelLabeler constructor.";

SurfacePixelLabeler::SurfacePixelLabeler(int const numPixels[2], Face const* face, SurfaceUVLabeler const& uvLabeler,
                                         double (*domain)[2], double* offset)
    : m_pUVLabeler(&uvLabeler) {
  if (face)
    m_isInitialized = !initialize(numPixels, face, face->getSurface(), domain, offset);
  else
    A_WARN(5, BAD_INPUT);
}

SurfacePixelLabeler::SurfacePixelLabeler(int const numPixels[2], Surface const* surface,
                                         SurfaceUVLabeler const& uvLabeler, double (*domain)[2], double* offset)
    : m_pUVLabeler(&uvLabeler) {
  if (surface)
    m_isInitialized = !initialize(numPixels, /*face=*/nullptr, surface, domain, offset);
  else
    A_WARN(5, BAD_INPUT);
}

static bool isWithinHalfAPixel(double const* offset) {
  return std::fabs(offset[0]) <= 0.5 && std::fabs(offset[1]) <= 0.5;
}

static Outline2d makeOutline(double const (*corners)[2]) {
  Outline2d outline;
  outline.addPoint(corners[0]);
  outline.addPoint(corners[1]);
  return outline;
}

// The envelope is that of the face's own surface: one that faces share may reach beyond each of them.
static bool fillsRectangle(Face const* face, double const (*corners)[2]) {
  double faceCorners[2][2];
  return isFaceBoundaryUVRect(face) && !face->getOwnSurface()->getEnvelopeCorners(faceCorners) &&
         makeOutline(faceCorners).containsOtherOutline(makeOutline(corners), DOUBLE_EPS);
}

Err SurfacePixelLabeler::initialize(int const numPixels[2], Face const* face, Surface const* surface,
                                    double const (*domain)[2], double const* offset) {
  if (!numPixels || numPixels[0] < 1 || numPixels[1] < 1 || (offset && !isWithinHalfAPixel(offset)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, BAD_INPUT);
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface in SurfacePixelLabeler::initialize().");

  double corners[2][2];
  if (domain) {
    for (int k : {0, 1}) {
      if (!(domain[0][k] <= domain[1][k] - DOUBLE_EPS))
        return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate surface domain in SurfacePixelLabeler::initialize().");
    }
    std::copy_n(&domain[0][0], 4, &corners[0][0]);
  } else if (surface->getEnvelopeCorners(corners)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Surface has an unset envelope in SurfacePixelLabeler::initialize().");
  }
  if (face && !fillsRectangle(face, corners))
    m_oFaceContainmentAnalyzer.reset(new FaceContainmentAnalyzer(face, TessEpsCntrl()));

  if (m_pixelGrid.initialize(numPixels, corners)) return ERR_FAILURE;
  double pixelSize[2];
  if (offset && !m_pixelGrid.getPixelDimensions(pixelSize))
    m_uvOffset = {pixelSize[0] * offset[0], pixelSize[1] * offset[1]};
  return ERR_SUCCESS;
}

Err SurfacePixelLabeler::getLabel(int const pixel[2], int* label) const {
  if (label) *label = -1;
  if (!m_isInitialized || !label)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfacePixelLabeler::getLabel.");
  Err err = ERR_SUCCESS;
  UV const uv = m_pixelGrid.getCenterOfPixelUV(pixel, &err) + m_uvOffset;
  if (err) return err;  // no pixel of the grid
  if (m_oFaceContainmentAnalyzer) {
    PntWithinState state = PNT_OUTSIDE;
    if (m_oFaceContainmentAnalyzer->containsPoint(uv, &state, /*xyz=*/nullptr, /*usePolygon=*/true)) return ERR_FAILURE;
    if (state == PNT_OUTSIDE) return ERR_SUCCESS;
  }
  ++m_numPixelsInFaceOrSurface;
  if (!m_pUVLabeler->getLabelForUV(uv, label)) return ERR_SUCCESS;
  *label = -1;
  return A_FAIL(ERR_FAILURE, 5, "SurfaceUVLabeler::getLabelForUV() failed in SurfacePixelLabeler::getLabel().");
}
