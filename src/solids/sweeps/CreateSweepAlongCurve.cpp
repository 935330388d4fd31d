/*
 * Builds the piece of a swept solid along one path curve. It checks that the profile's frame fits
 * the start of the curve, measures the profile's reach at both joints, gets the mitre surfaces and
 * hands everything to one of two sweeps. A straight curve with a parallel transport goes to
 * createSweepAlongLine with a surface for both ends; otherwise createSweepAlongGenericCurve gets
 * one only at a real turn or where the caller supplied it. Two Joint records carry the state:
 * getRadii must fill their measures before MiterMaker reads them, and the sweeps borrow the
 * surfaces that the records own.
 */
#include "solids/sweeps/CreateSweepAlongCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweepAlongGenericCurve.h"
#include "solids/sweeps/CreateSweepAlongLine.h"
#include "solids/sweeps/GetMiterSurface.h"
#include "solids/sweeps/PathSegsAreTangent.h"
#include "solids/sweeps/PathTangent.h"
#include "solids/sweeps/SweepValidator.h"
#include "solids/transports/Transport.h"
#include "surfaces/Surface.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

// How the profile lies in the turn of the path at a joint.
struct JointMeasure {
  double radius1, radius2;
  XYZ normVec;
};

// A start or an end of a path curve, and what is needed to make its mitre.
struct Joint {
  GCurve const *before, *after;  // null: the path has an open end here
  Surface const* userMiter;
  JointMeasure measure;
  // Points straight at the caller's flag, or is null if the caller doesn't ask.
  bool* isAccurate;
  Owner<Surface> miter;
};

// Holds the settings that both joints share. The tolerances are kept by reference, so the Geometry
// they come from has to outlive the maker.
class MiterMaker {
 public:
  MiterMaker(double profileRadius, bool allowCurved, TessEpsCntrl const& tols)
      : m_profileRadius(profileRadius), m_allowCurved(allowCurved), m_tols(tols) {}

  // The parameters, which may be null, are those that getMiterSurface finds on the curves before and after the joint.
  Err make(Joint& joint, double* paramBefore, double* paramAfter) const {
    // The joint owns its mitre, so the caller's surface is copied and stays the caller's. This way
    // out touches neither the accuracy flag nor the parameters, which keep the values they had
    // before the call.
    if (joint.userMiter) {
      joint.miter = joint.userMiter->copy(/*copyEnvelope=*/true);
      return ERR_SUCCESS;
    }
    Err const err = getMiterSurface(joint.before, joint.after, &joint.miter, /*planeOnly=*/!m_allowCurved,
                                    joint.measure.radius1, joint.measure.radius2, joint.measure.normVec,
                                    m_profileRadius, &m_tols, joint.isAccurate, paramBefore, paramAfter);
    // ERR_SINGULAR passes through so that callers can tell a piece that would cut itself from
    // other failures, which all become ERR_FAILURE.
    return err && err != ERR_SINGULAR ? ERR_FAILURE : err;
  }

  // Curved pieces end flat where the path goes on smoothly or ends.
  Err makeIfTurning(Joint& joint, double* paramBefore, double* paramAfter) const {
    bool const isJoint = joint.before && joint.after;
    bool const isTangent = isJoint && pathSegsAreTangent(joint.before, joint.after, m_profileRadius, &m_tols);
    // A mitre from the caller is used even at a smooth joint or an open end. Without one, those
    // two cases leave joint.miter null, which later keeps the flat end face.
    if (joint.userMiter || (isJoint && !isTangent)) {
      if (Err const err = make(joint, paramBefore, paramAfter)) return err;
    }
    // Nothing is approximated where the path goes on smoothly, so the flat end counts as exact. An
    // open end leaves the flag alone.
    if (isTangent && joint.isAccurate) *joint.isAccurate = true;
    return ERR_SUCCESS;
  }

 private:
  double m_profileRadius;
  bool m_allowCurved;
  TessEpsCntrl const& m_tols;
};

}

Err createSweepAlongCurve(OwnerArr<CurveLoop>* profileLoops, double profileRadius, Frame const* frame,
                          GCurve const* prevSeg, GCurve const* pathSeg, GCurve const* nextSeg,
                          Transport const* prevTransport, Transport const* transport, Transport const* nextTransport,
                          SweepValidator* validator, bool isFirstSeg, bool isLastSeg, SweepSegmentFaces* pSegFaces,
                          bool keepEndCapIds, Geometry* geom, ElementId gStyleId, ElementId materialId,
                          Surface* pStartMiterSurf, Surface* pEndMiterSurf, bool allowCurvedMiterSurfs,
                          bool* pStartMiterSurfIsAccurate, bool* pEndMiterSurfIsAccurate,
                          CreateSweptSolidOptions const* options) {
  // Cleared before the first check, so a rejected call reports no exact mitre.
  if (pStartMiterSurfIsAccurate) *pStartMiterSurfIsAccurate = false;
  if (pEndMiterSurfIsAccurate) *pEndMiterSurfIsAccurate = false;
  if (!profileLoops || !frame || !pathSeg || !pathSeg->isBound() || !transport || !validator || !pSegFaces || !geom ||
      (prevSeg && !prevTransport) || (nextSeg && !nextTransport))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweepAlongCurve.");
  if (!allowCurvedMiterSurfs && (pStartMiterSurfIsAccurate || pEndMiterSurfIsAccurate))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "createSweepAlongCurve does not support pStart(End)MiterSurfIsAccurate if allowCurvedMiterSurfs is "
                  "false.");

  TessEpsCntrl const& tols = geom->getTessEpsCntrl();
  // The loops are placed by the frame alone, so its origin has to coincide with the start of the
  // curve, within the vertex tolerance, and its y has to be parallel to the tangent there.
  XYZ start, tangent;
  pathSeg->evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, tangent);
  if (vecDist(start, frame->m_origin) > tols.getVertexEps() || !vecsAreParallel(tangent, frame->m_y))
    return A_FAIL(ERR_FAILURE, 5, "createSweepAlongCurve: frame not oriented properly with respect to path.");

  // pathSeg comes after the first joint and before the second. That is why its start parameter is
  // received through paramAfter and its end parameter through paramBefore further down.
  Joint joints[2] = {{prevSeg, pathSeg, pStartMiterSurf, {}, pStartMiterSurfIsAccurate, nullptr},
                     {pathSeg, nextSeg, pEndMiterSurf, {}, pEndMiterSurfIsAccurate, nullptr}};
  JointMeasure &atStart = joints[0].measure, &atEnd = joints[1].measure;
  // This must come before any mitre is made, since MiterMaker passes the radii and normals on to
  // getMiterSurface.
  if (getRadii(profileLoops, profileRadius, frame, prevSeg, pathSeg, nextSeg, prevTransport, transport, nextTransport,
               validator, &atStart.radius1, &atStart.radius2, atStart.normVec, &atEnd.radius1, &atEnd.radius2,
               atEnd.normVec))
    return A_FAIL(ERR_FAILURE, 5, "Cannot determine sweep radii for mitering.");
  bool isParallel = false;
  if (transport->isParallel(pathSeg, &isParallel)) return ERR_FAILURE;

  // Tells the sweeps that all mitres were made here; the generic one then skips comparing their
  // orientation with the path.
  bool const noUserMiters = !pStartMiterSurf && !pEndMiterSurf;
  MiterMaker const maker(profileRadius, allowCurvedMiterSurfs, tols);
  if (pathSeg->curveType() == GCT_LINE && isParallel) {
    if (!dynamic_cast<GLine const*>(pathSeg)) return A_FAIL(ERR_FAILURE, 5, "Expected pathSeg to be a line");
    // An extrusion runs from surface to surface, so both ends need one, even where the path is
    // open or smooth. At an open end getMiterSurface receives null for the missing neighbour.
    for (Joint& joint : joints) {
      if (Err const err = maker.make(joint, /*paramBefore=*/nullptr, /*paramAfter=*/nullptr)) return err;
    }
    int const id = pathSeg->getTag();
    // The outer caps of the whole sweep get -1 unless keepEndCapIds is set; ends at inner joints
    // carry the tag of the path curve. For the first of several curves, with tag 7 and without
    // keepEndCapIds, the start gets -1 and the end 7.
    FaceHist const startHist(ExtrusionEnd0, isFirstSeg && !keepEndCapIds ? -1 : id, -1);
    FaceHist const endHist(ExtrusionEnd1, isLastSeg && !keepEndCapIds ? -1 : id, -1);
    return createSweepAlongLine(profileLoops, frame, pathSeg, &startHist, &endHist, joints[0].miter.get(),
                                joints[1].miter.get(), pSegFaces, validator, geom, gStyleId, materialId, noUserMiters);
  }

  // These begin as the curve's own ends. A mitre made at a turn can replace the one on its side,
  // so both calls have to precede the sweep that runs between them.
  double params[2];
  pathSeg->getEndParams(params);
  if (Err const err = maker.makeIfTurning(joints[0], /*paramBefore=*/nullptr, &params[0])) return err;
  if (Err const err = maker.makeIfTurning(joints[1], &params[1], /*paramAfter=*/nullptr)) return err;
  bool const openEnds[2] = {!prevSeg, !nextSeg};
  return createSweepAlongGenericCurve(profileLoops, frame, transport, pathSeg, params, joints[0].miter.get(),
                                      joints[1].miter.get(), validator, pSegFaces, geom, gStyleId, materialId,
                                      noUserMiters, openEnds, options);
}

// --- Reach of the profile at the joints

namespace {

// False: the widths can't be had. The normal lies in the plane of the profile.
bool measureAcross(OwnerArr<CurveLoop> const* loops, Frame const& frame, XYZ const& normal, SweepValidator* validator,
                   JointMeasure& measure) {
  // x becomes path direction x normal, which points to the outer side of the turn. If the path
  // turns from (1,0,0) to (0,1,0), the normal is (0,0,1) and x is (1,0,0) on the new curve, away
  // from the inside of the bend.
  Frame across(frame.m_origin, XYZ(), frame.m_y, normal);
  vecCross(frame.m_y, normal, across.m_x);
  return !validator->getProfileWidths(loops, &across, &measure.radius1, &measure.radius2, /*radius=*/nullptr);
}

bool findTurnNormal(GCurve const& before, GCurve const& after, XYZ& normal) {
  // The order before x after fixes the sign of the normal and with it which side is the inner one.
  // Parallel tangents leave nothing to normalise, so the result is false and getRadii falls back
  // to its default.
  vecCross(getPathTangent(before, 1), getPathTangent(after, 0), normal);
  return !normal.unit();
}

// The profile stands at the start of the curve: a direction at the end is brought there.
bool bringToStart(GCurve const& curve, Transport const& transport, XYZ const& dir, XYZ& atStart) {
  // The transport from the end parameter back to the start one is applied to a direction, so only
  // its turning matters.
  Trf trf;
  if (transport.getCurveTransportTrf(&curve, curve.getEndParam(1), curve.getEndParam(0), &trf, /*dTrf=*/nullptr))
    return false;
  trf.transformVector(dir, atStart);
  return true;
}

}

Err getRadii(OwnerArr<CurveLoop>* profileLoops, double defaultRadius, Frame const* frame, GCurve const* prevSeg,
             GCurve const* pathSeg, GCurve const* nextSeg, Transport const* prevTransport, Transport const* transport,
             Transport const* nextTransport, SweepValidator* validator, double* startRadius1, double* startRadius2,
             double* startNormVec, double* endRadius1, double* endRadius2, double* endNormVec) {
  if (!profileLoops || !pathSeg || !pathSeg->isBound() || !transport || !startRadius1 || !startRadius2 ||
      !startNormVec || (prevSeg && !prevTransport) || (nextSeg && !nextTransport))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getRadii.");

  // Stands for an open end and also for a joint whose normal or widths can't be found: that is no
  // error, just the default radius to both sides.
  JointMeasure const unturned = {defaultRadius, defaultRadius, frame->m_z};
  JointMeasure atStart = unturned, atEnd = unturned;
  if (validator->m_pathIsPlanar && validator->m_transportsAreParallel) {
    // In this case the validator's two widths hold along the whole path, so both joints share them
    // and the frame's z, whichever way the path turns.
    atStart = atEnd = {validator->m_widthNeg, validator->m_widthPos, frame->m_z};
  } else {
    if (prevSeg && (!findTurnNormal(*prevSeg, *pathSeg, atStart.normVec) ||
                    !measureAcross(profileLoops, *frame, atStart.normVec, validator, atStart)))
      atStart = unturned;
    XYZ normalAtStart;
    // The loops stand at the start of the curve, so the normal is brought there for measuring
    // only. atEnd.normVec stays as found at the end joint, and that is what the caller receives.
    if (nextSeg && (!findTurnNormal(*pathSeg, *nextSeg, atEnd.normVec) ||
                    !bringToStart(*pathSeg, *transport, atEnd.normVec, normalAtStart) ||
                    !measureAcross(profileLoops, *frame, normalAtStart, validator, atEnd)))
      atEnd = unturned;
  }
  *startRadius1 = atStart.radius1;
  *startRadius2 = atStart.radius2;
  *endRadius1 = atEnd.radius1;
  *endRadius2 = atEnd.radius2;
  for (int i = 0; i < 3; ++i) {
    startNormVec[i] = atStart.normVec[i];
    endNormVec[i] = atEnd.normVec[i];
  }
  return ERR_SUCCESS;
}
