#include "VHLR/bsp/FragmentCover.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/FacesVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "VHLR/bsp/PlanarClipping.h"
#include "VHLR/bsp/TreeSwitches.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

namespace {

constexpr double MIN_WEIGHT = 1e-9;          // of a point that a perspective maps
constexpr double MIN_APPARENT_DEPTH = 1e-9;  // in front of the eye, apparent depths are below its negative

// The part of the fragment under the face.
void settleCoveredPart(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, FragmentCorners&& corners,
                       bool paintObjects, Arr<FragmentPiece>* pieces) {
  if (getTransparency(face.getAttr()->m_color) != 0) {
    pieces->append({GPolygonVhlr::make(fragment, std::move(corners)), &face});
  } else if (!paintObjects) {
    for (double(&p)[3] : corners.m_points) p[2] = face.getDepthAt(p);
    pieces->append({GPolygonVhlr::make(face, std::move(corners))});
  }
}

bool hideInsideOutline(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, bool paintObjects,
                       Arr<FragmentPiece>* pieces) {
  FragmentCorners const* rest = &fragment.getCorners();
  FragmentCorners kept;
  bool isCut = false, isInsideAll = true;
  for (int i = 0, n = face.getNumPoints(); i < n; ++i) {
    FragmentCorners inside, outside;
    int const result = rest->splitAtLine(face.getPoint(i + 1 == n ? 0 : i + 1), face.getPoint(i), &inside, &outside);
    if (result == CLIP_NOTHING) {
      if (isCut) pieces->append({fragment.makePiece(std::move(kept))});
      return isCut;
    }
    if (result == CLIP_CUT) {
      pieces->append({fragment.makePiece(std::move(outside))});
      kept = std::move(inside);
      rest = &kept;
      isCut = true;
    }
    isInsideAll &= result == CLIP_ALL;
  }
  if (!isCut && !isInsideAll) return false;
  if (!isCut) kept = fragment.getCorners();
  settleCoveredPart(fragment, face, std::move(kept), paintObjects, pieces);
  return true;
}

}

// The fragment is cut to the face's box first: cuts along the outline alone would reach far beyond the face.
bool hidePolygon(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, bool paintObjects,
                 Arr<FragmentPiece>* pieces) {
  if (DebugModes::GfxDontUseVhlrAccuracyCorrection.isSet())
    return hideInsideOutline(fragment, face, paintObjects, pieces);

  FragmentCorners const* rest = &fragment.getCorners();
  FragmentCorners kept;
  auto const cutAway = [&](int axis, double value, bool low) {
    FragmentCorners below, above;
    if (!rest->splitAtAxis(axis, value, &below, &above)) return;
    pieces->append({fragment.makePiece(std::move(low ? below : above))});
    kept = std::move(low ? above : below);
    rest = &kept;
  };
  cutAway(0, face.getMinX(), /*low=*/true);
  cutAway(0, face.getMaxX(), /*low=*/false);
  cutAway(1, face.getMinY(), /*low=*/true);
  cutAway(1, face.getMaxY(), /*low=*/false);
  if (rest != &kept) return hideInsideOutline(fragment, face, paintObjects, pieces);

  Owner<GPolygonVhlr> inBox = fragment.makePiece(std::move(kept));
  if (!hideInsideOutline(*inBox, face, paintObjects, pieces)) pieces->append({std::move(inBox)});
  return true;
}

int classifyAgainstPlane(GBspTreeObjVhlr const& polygon, GBspTreeObjVhlr const& face, Arr<double>* distances,
                         double tolerance) {
  int const n = polygon.getNumPoints();
  if (distances) distances->resize(n);
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (int i = 0; i < n; ++i) {
    double const* const p = polygon.getPoint(i);
    double const distance = p[2] - face.getDepthAt(p);
    if (distances) (*distances)[i] = distance;
    lowest = std::min(lowest, distance);
    highest = std::max(highest, distance);
  }
  if (highest <= tolerance) return CLIP_NOTHING;
  return lowest >= -tolerance ? CLIP_ALL : CLIP_CUT;
}

// In perspective, depths on the page tell apart near the eye what rounding has moved. Far away they are the more lenient ones.
static bool liesInPlane(GBspTreeObjVhlr const& polygon, GBspTreeObjVhlr const& face, double tolerance) {
  for (int i = 0; i < polygon.getNumPoints(); ++i) {
    double distance;
    if (getPointSide(face, polygon.getPoint(i), tolerance, &distance) != 0 && std::abs(distance) > tolerance)
      return false;
  }
  return true;
}

// Far away, depths on the page are too close to tell a wall from its coat of paint. But all of it lies behind, while rounding
// moves some corners forwards.
static bool liesBehind(GBspTreeObjVhlr const& polygon, GBspTreeObjVhlr const& face, double tolerance) {
  for (int i = 0; i < polygon.getNumPoints(); ++i) {
    double distance;
    if (getPointSide(face, polygon.getPoint(i), tolerance, &distance, /*isExact=*/true) != -1) return false;
  }
  return true;
}

bool isUnderFilm(GBspTreeObjVhlr const& fragment, GBspTreeObjVhlr const& face, bool paintObjects) {
  GPolymeshAttrVhlr const &film = *face.getAttr(), &attr = *fragment.getAttr();
  if (getTransparency(attr.m_color) != 0) return false;
  if (getTransparency(film.m_color) == 0 && (paintObjects || attr.m_flags & GPolymeshAttrVhlr::PF_IMAGE)) return false;
  if (film.m_flags & GPolymeshAttrVhlr::PF_FILLED) return false;
  auto const getPlace = [](GPolymeshAttrVhlr const& of) {
    return std::pair(of.m_elementAttr->getElementId(), of.m_faceId);
  };
  if (getPlace(film) <= getPlace(attr)) return false;
  int const occlusion = classifyPolygonAttr(film, attr);
  if (occlusion != OCCLUSION_BY_DEPTH) return paintObjects && occlusion == OCCLUSION_NONE;
  double const tolerance = attr.getViewportAttr().m_depthTolerance;
  // The whole face: beside an edge, a small fragment lies in the planes of both neighbours. One way will do: the plane of a
  // small face with rounded corners is off where the other one ends.
  GBspTreeObjVhlr const &shown = *fragment.getFace(), &cover = *face.getFace();
  if (!liesInPlane(cover, shown, tolerance) && !liesInPlane(shown, cover, tolerance)) return false;
  return getTransparency(film.m_color) != 0 || !liesBehind(cover, shown, tolerance);
}

int getPointSide(GBspTreeObjVhlr const& face, double const p[3], double tolerance, double* distance, bool isExact) {
  auto const getSide = [](double value, double band) { return value < -band ? -1 : value > band ? 1 : 0; };
  double const faceZ = face.getDepthAt(p);
  *distance = p[2] - faceZ;
  if (!face.isPerspective()) return getSide(*distance, tolerance);

  GViewportAttrVhlr const& viewport = face.getAttr()->getViewportAttr();
  double const(&m)[4][4] = viewport.m_projection.m;
  double const depthAtZero = m[2][0] * p[0] + m[2][1] * p[1] + m[2][3];
  double const weightAtZero = m[3][0] * p[0] + m[3][1] * p[1] + m[3][3];
  auto const getWeight = [&](double z) { return m[3][2] * z + weightAtZero; };
  auto const getApparentDepth = [&](double z) { return (m[2][2] * z + depthAtZero) / getWeight(z); };

  double const stepZ = isExact ? faceZ : faceZ - viewport.m_depthUnit;
  if (std::abs(getWeight(p[2])) < MIN_WEIGHT) {
    *distance = 0;
    return 0;
  }
  // Where the plane of the face vanishes, it is farther away than any point.
  double const faceWeight = getWeight(faceZ), stepWeight = getWeight(stepZ);
  if (std::min(std::abs(faceWeight), std::abs(stepWeight)) < MIN_WEIGHT || (faceWeight > 0) != (stepWeight > 0))
    return 1;
  double const faceDepth = getApparentDepth(faceZ);
  if (faceDepth > -MIN_APPARENT_DEPTH) {
    if (*distance < MIN_APPARENT_DEPTH) A_WARN(8, "Invalid perspective transformation.");
    return 1;
  }
  return getSide(getApparentDepth(p[2]) - faceDepth, std::abs(faceDepth - getApparentDepth(stepZ)) + tolerance);
}

static XYZ getMeanCorner(GBspTreeObjVhlr const& obj) {
  XYZ sum;
  int const n = obj.getNumPoints();
  for (int i = 0; i < n; ++i) sum = sum + XYZ(obj.getPoint(i));
  return sum * (1.0 / n);
}

// Whether the face lies above the fragment at its centre.
static bool liesAbove(GBspTreeObjVhlr const& face, GPolygonVhlr const& fragment, XYZ const& centre, double* distance) {
  if (centre.x < face.getMinX() || centre.x > face.getMaxX() || centre.y < face.getMinY() || centre.y > face.getMaxY())
    return false;
  if (isUnderFilm(fragment, face, /*paintObjects=*/false)) {
    *distance = 0;
    return face.isPointInside(centre);
  }
  int const occlusion = classifyPolygonDepth(fragment, face, centre.z, centre.z);
  if (occlusion == OCCLUSION_NONE) return false;
  int const side = getPointSide(face, centre, fragment.getAttr()->getViewportAttr().m_depthTolerance, distance);
  return (occlusion == OCCLUSION_IN_FRONT || side == -1) && face.isPointInside(centre);
}

// Whether what is seen through the first face at a point is seen through the second one after it.
static bool liesBelow(GBspTreeObjVhlr const& a, GBspTreeObjVhlr const& b, XYZ const& p) {
  int const occlusion = classifyPolygonAttr(*a.getAttr(), *b.getAttr());
  return occlusion == OCCLUSION_IN_FRONT || (occlusion == OCCLUSION_BY_DEPTH && a.getDepthAt(p) < b.getDepthAt(p));
}

void tintFragment(GPolygonVhlr& fragment, TransparentList cover) {
  XYZ const centre = getMeanCorner(fragment);
  // Most come from the highest down. Backwards there is little to sort, and equal ones change places once more.
  std::reverse(cover.begin(), cover.end());
  stableInsertionSort(cover.begin(), cover.end(),
                      [&](auto const* a, auto const* b) { return !liesBelow(*b, *a, centre); });
  for (GBspTreeObjVhlr const* face : cover) fragment.m_color = blendColors(fragment.m_color, face->getAttr()->m_color);
}

void blendTransparentCover(GPolygonVhlr& fragment, TransparentList const& transparent, Owner<GPolygonVhlr>* before) {
  before->reset();
  XYZ const centre = getMeanCorner(fragment);
  TransparentList cover;
  GBspTreeObjVhlr const* lowest = nullptr;
  double lowestDistance = 0;
  for (GBspTreeObjVhlr const* face : transparent) {
    double distance;
    if (!liesAbove(*face, fragment, centre, &distance)) continue;
    cover.append(face);
    if (lowest && distance <= lowestDistance) continue;
    lowest = face;
    lowestDistance = distance;
  }
  if (!lowest) return;
  tintFragment(fragment, std::move(cover));

  GPolymeshAttrVhlr const& attr = *fragment.getAttr();
  if ((attr.m_flags & GPolymeshAttrVhlr::PF_KEEP_BACKGROUND) &&
      (lowest->getAttr()->m_elementAttr->m_flags & GElementAttrVhlr::EF_IN_FRONT))
    *before = GPolygonVhlr::make(fragment, FragmentCorners(fragment.getCorners()));
  fragment.setSource(*lowest);
}

uint32_t blendColors(uint32_t color, uint32_t faceColor) {
  uint32_t const transparency = getTransparency(faceColor);
  uint32_t blended = color & ~COLOR_MASK;
  for (int shift = 0; shift < 24; shift += 8) {
    uint32_t const byte = color >> shift & 0xFF, faceByte = faceColor >> shift & 0xFF;
    blended |= (byte * transparency + faceByte * (255 - transparency)) / 255 << shift;
  }
  return blended;
}
