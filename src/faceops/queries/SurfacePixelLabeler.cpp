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
  // The face's own surface knows the envelope of the face, also where faces share one.
  if (face)
    m_isInitialized = !initialize(numPixels, face, face->getOwnSurface(), domain, offset);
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

// Whether all of the domain lies in the face. Null: the envelope of the surface, which is the face's.
static bool fillsDomain(Face const* face, Surface const* surface, double const (*domain)[2]) {
  if (!isFaceBoundaryUVRect(face)) return false;
  if (!domain) return true;
  double faceCorners[2][2];
  return !surface->getEnvelopeCorners(faceCorners) &&
         makeOutline(faceCorners).containsOtherOutline(makeOutline(domain), DOUBLE_EPS);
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
  if (face && !fillsDomain(face, surface, domain))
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
