// The checks of single faces.

#include <unordered_set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeomValidateStopHere.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr double LARGEST_SPARE_EXTENT = 1.2;  // of a face's envelope, relative to what it must hold

// Runs the checks in their order and records the first problem.
class FaceValidator {
 public:
  // Takes info as a pointer but needs it non-null; internalValidate() puts in a local record where
  // the caller gave none.
  FaceValidator(Face const& face, TessEpsCntrl const& tols, DebugGeomValidationOptions const& options,
                GeomValidationInfo* info)
      : m_face(face), m_tols(tols), m_options(options), m_info(*info) {}

  // The order matters: checkSurface() fills m_envelope for checkEnvelopes(), and checkLoops()
  // proves that the chain of loops ends and holds only EdgeLoops before the later checks walk it.
  bool run() {
    return checkSurface() && checkLoops() && checkCrossings() && checkOrientation() &&
           (!m_options.checkEdgeLoopAndFaceEnvelopes() || checkEnvelopes());
  }

 private:
  bool fail(GeomValidationInfoType type, std::initializer_list<void const*> ptrs,
            Arr<EdgeLoop const*> const& loops = {}) {
    // set() empties the record, so the loops are appended after it and the face stays the first
    // pointer.
    m_info.set(type, ptrs);
    for (EdgeLoop const* loop : loops) m_info.appendPtrVal(loop);
    geomValidateStopHere(m_options.getGeomValidateWarnType(), &m_info);
    return false;
  }

  bool checkSurface() {
    if (!m_face.getOwnSurface() || !m_face.getSurface()) return fail(GVI_FACE_HAS_NO_SURFACE, {&m_face});
    if (m_face.getOwnSurface()->getEnvelope(&m_envelope)) return fail(GVI_FACE_HAS_UNSET_ENVELOPE, {&m_face});
    return m_face.isEnvelopeCurrent() || fail(GVI_FACE_ENVELOPE_IS_NOT_CURRENT, {&m_face});
  }

  bool checkLoops() {
    if (!m_face.getFirstGLoop()) return fail(GVI_FACE_HAS_NO_EDGELOOPS, {&m_face});
    std::unordered_set<GEdgeLoop const*> visited;
    for (GEdgeLoop const* node = m_face.getFirstGLoop(); node; node = node->m_pNextLoop) {
      if (!node->isKindOf(EdgeLoop::s_GetARunTimeClass()))
        return fail(GVI_GEDGELOOP_IS_NOT_AN_EDGELOOP, {node, &m_face});
      // Meeting a loop again also stops the walk, which would never end on a chain that runs in a
      // circle.
      if (!visited.insert(node).second) return fail(GVI_EDGELOOP_APPEARS_TWICE, {node, &m_face});
      if (node->m_pFace != &m_face) return fail(GVI_EDGELOOP_POINTS_TO_WRONG_FACE, {node, node->m_pFace, &m_face});
      // The loop's validation gets m_info for its own findings; a call of fail() here would
      // replace them.
      if (!static_cast<EdgeLoop const*>(node)->internalValidate(m_tols, m_options, &m_info)) return false;
    }
    return true;
  }

  bool checkCrossings() {
    EdgeIntersectionCheckOptions options;
    options.checkType = m_options.allowBorderlineIntersections() ? ICT_ALLOW_BORDERLINE : ICT_STRICT;
    options.checkSelfIntersection = true;
    Arr<EdgeLoop const*> invalidLoops;
    m_face.findInvalidLoops(options, m_tols, &invalidLoops);
    return invalidLoops.empty() || fail(GVI_FACE_CONTAINS_INVALID_LOOPS, {&m_face}, invalidLoops);
  }

  bool checkOrientation() {
    return (m_face.loopsOrientOk() && !reachesAcrossAxis()) || fail(GVI_INCORRECT_EDGELOOP_ORIENTATION, {&m_face});
  }

  // What turns about an axis is turned inside out on the other side of it: there the loops run the wrong way round.
  bool reachesAcrossAxis() const {
    if (m_face.surfaceType() != SURF_TYPE_CONESURF && m_face.surfaceType() != SURF_TYPE_SURFREV) return false;
    Envelope const needed = getEnvelopeOfLoops();  // the face's own may be wider
    if (!needed.isSet()) return false;
    // Samples halfway along u at both ends of v: for loops that span u from 0 to 2 and v from -1
    // to 3, at (1, -1) and (1, 3).
    for (int end : {0, 1}) {
      double derivs[2][3];
      XYZ cross, normal;
      UV const uv((needed[0][0] + needed[1][0]) / 2, needed[end][1]);
      m_face.evaluate(uv, nullptr, derivs, nullptr, normal);
      vecCross(derivs[0], derivs[1], cross);
      // Nor can it be told where the profile stands still.
      bool const isOnAxis = vecLength(derivs[0]) <= m_tols.getVertexEps();
      // At such an end the cross product is close to zero and its sign says nothing, so only the
      // other end can decide.
      if (isOnAxis || vecIsNull(derivs[1])) continue;
      // A negative dot product means that the normal opposes the cross product of the derivatives.
      // An end where this disagrees with the face's own sense lies across the axis.
      if ((vecDot(cross, normal) < 0) != isFaceAgainstParameters(&m_face)) return true;
    }
    return false;
  }

  Envelope getEnvelopeOfLoops() const {
    Envelope all;
    for (EdgeLoop const* loop = m_face.getFirstLoop(); loop; loop = loop->nextLoop()) {
      Envelope box;
      if (!loop->getEnvelope(&box)) all.updateEnvelopeForEnv(box);
    }
    return all;
  }

  bool checkEnvelopes() {
    Envelope const needed = getEnvelopeOfLoops();
    // Two opposite corners suffice, since both boxes are aligned with u and v.
    if (!m_envelope.pntInside(needed[0], DOUBLE_EPS) || !m_envelope.pntInside(needed[1], DOUBLE_EPS)) {
      return fail(GVI_FACE_ENVELOPE_IS_TOO_SMALL, {&m_face});
    }
    for (int i : {0, 1}) {
      double const extent = needed[1][i] - needed[0][i];
      // A loop extent of 10 in an envelope extent of 11 passes quietly; 13 gives a ratio of 1.3
      // and a warning, but the face stays valid. The first condition keeps a nearly zero extent
      // out of the division.
      if (extent > DOUBLE_EPS && (m_envelope[1][i] - m_envelope[0][i]) / extent > LARGEST_SPARE_EXTENT) {
        A_WARN(5, "Face's envelope is larger than necessary.");
      }
    }
    return true;
  }

  Face const& m_face;
  TessEpsCntrl const& m_tols;
  DebugGeomValidationOptions const& m_options;
  GeomValidationInfo& m_info;
  Envelope m_envelope;
};

}

bool Face::internalValidate(TessEpsCntrl const& tols, DebugGeomValidationOptions const& options,
                            GeomValidationInfo* info) const {
  // Lets the checks write to a record even when the caller wants none.
  GeomValidationInfo unused;
  if (!info) info = &unused;
  info->clear();
  // An inactive face passes unchecked, with the record cleared to GVI_VALID.
  return !isActive() || FaceValidator(*this, tols, options, info).run();
}

// Plain options leave the envelope check off; advanced options passed by base reference keep their
// own setting.
bool Face::validate(TessEpsCntrl const& tols, GeomValidationOptions const& options, GeomValidationInfo* info) const {
  DebugGeomValidationOptions all;
  all.setFromGeomValidationOptions(options);
  return internalValidate(tols, all, info);
}

// The default options are basic ones, so the warning type is GVW_WARNING and envelopes aren't
// compared.
bool Face::validate(TessEpsCntrl const& tols, GeomValidationInfo* info) const {
  return validate(tols, GeomValidationOptions(), info);
}

bool Face::debugValidate(TessEpsCntrl const& tols, DebugGeomValidationOptions const& options,
                         GeomValidationInfo* info) const {
  return internalValidate(tols, options, info);
}

// The default debug options are strict: envelopes are compared and borderline intersections aren't
// allowed.
bool Face::debugValidate(TessEpsCntrl const& tols, GeomValidationInfo* info) const {
  return internalValidate(tols, DebugGeomValidationOptions(), info);
}
