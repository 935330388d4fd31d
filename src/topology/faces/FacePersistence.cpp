// How faces are stored, and how those of older files are brought up to date.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/CutWrongLinks.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

namespace {

// Two bits of the flag word had fields of their own.
struct LegacyFaceFields {
  bool m_envelopeCurrent = false;
  bool m_flipOrient = false;
};

void convertLegacyFlags(void* scratch, void* object) {
  auto const* const legacy = static_cast<LegacyFaceFields const*>(scratch);
  uint32_t& flags = static_cast<Face*>(object)->m_faceFlags;
  flags &= ~uint32_t{FF_ENVELOPE_CURRENT | FF_FLIP_ORIENT};
  if (legacy->m_envelopeCurrent) flags |= FF_ENVELOPE_CURRENT;
  if (legacy->m_flipOrient) flags |= FF_FLIP_ORIENT;
}

ADetached const* getLegacyFaceFields() {
  static ADDTable const fields{
      1, 0, {A_FIELD(LegacyFaceFields, m_envelopeCurrent), A_FIELD(LegacyFaceFields, m_flipOrient)}};
  static ADetached const detached{[]() -> void* { return new LegacyFaceFields; },
                                  [](void* scratch) { delete static_cast<LegacyFaceFields*>(scratch); }, &fields,
                                  convertLegacyFlags};
  return &detached;
}

void updateEnvelopeOfOldFace(void* face) {
  if (static_cast<Face*>(face)->getFirstLoop()) static_cast<Face*>(face)->updateEnvelope(/*updateLoops=*/true);
}

void clearHatchingOfOldFace(void* face) { static_cast<Face*>(face)->clearHatching(); }

}

A_CLASS(Face, ADDTable{8,
                       6,
                       {A_FIELD(Face, m_pSurf)},
                       {{INT_MAX, cutWrongLinksOfFace},
                        {2, updateEnvelopeOfOldFace},
                        {3, clearHatchingOfOldFace},
                        {4, Face::repairPlaneBasis}},
                       getLegacyFaceFields()})

// Remapping places an edge by its other face. One without another face would stay at its old parameters.
static Err transformFreeEdges(Face* face, TrfUV const& trf) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    if (edge->getOtherFace(face)) continue;
    if (Err const err = edge->transformEdgePnts(edge->getSide(face), trf)) return err;
  }
  return ERR_SUCCESS;
}

// Planes once could have axes that were not of unit length or not square to each other.
void Face::repairPlaneBasis(void* object) {
  auto* const face = static_cast<Face*>(object);
  if (!face->isPlanar()) return;
  auto* const surface = face->m_pSurf.get();
  auto* const plane = surface->isKindOf(Plane::s_GetARunTimeClass()) ? static_cast<Plane*>(surface) : nullptr;
  if (!plane) {
    A_WARN(8, "Null or unexpectedly non-planar surface encountered while upgrading face.");
    return;
  }
  XYZ oldX, oldY, origin;
  plane->getVecs(oldX, oldY, nullptr, origin);
  if (almostEqual(vecLength(oldX), 1.0) && almostEqual(vecLength(oldY), 1.0) && vecsAreOrthogonal(oldX, oldY)) return;

  XYZ x = oldX, along, y;
  if (x.unit()) {
    A_WARN(8, "Encountered null basis vector for plane while upgrading face.");
    return;
  }
  vecDecompose(oldY, x, along, y);
  if (y.unit()) {
    A_WARN(8, "Encountered a degenerate plane while upgrading face.");
    return;
  }
  // With its normal the plane keeps its orientation flag.
  XYZ normal;
  vecCross(x, y, normal);
  if (!plane->getOrientFlag()) vecScale(normal, -1, normal);
  plane->setVecs(x, y, normal, origin);

  TrfUV toNewAxes;
  toNewAxes.setVectors(UV(vecDot(oldX, x), vecDot(oldX, y)), UV(vecDot(oldY, x), vecDot(oldY, y)));
  if (transformFreeEdges(face, toNewAxes) ||
      face->remapAllLoops(face, /*updateEnvelopes=*/true, /*keepEdgePnts=*/false))
    A_WARN(8, "Face::remapAllLoops failed during a face upgrade.");
}
