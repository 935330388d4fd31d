#include "solids/sweeps/CreateSweptSolid.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopArrays.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/repair/FaceDegeneracies.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "solids/sweeps/CreateSweepAlongCurve.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweeps/MatchCoincidentEdges.h"
#include "solids/sweeps/MergeMiterFaces.h"
#include "solids/sweeps/PathSegsAreTangent.h"
#include "solids/sweeps/SweepEndFaces.h"
#include "solids/sweeps/SweepValidator.h"
#include "solids/transports/FrenetTransport.h"
#include "solids/transports/MaintainHorizontalTransport.h"
#include "solids/transports/TransportFactory.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/MergeFacesOptions.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

// A place on the path: the number of a curve and a raw parameter on it.
struct PathPlace {
  int curve;
  double param;
};

// One sweep. The steps run in the order in which they stand here.
class SolidSweeper {
 public:
  SolidSweeper(Geometry* geom, CurveLoop const& givenPath, PathPlace const& attachment,
               CreateSweptSolidOptions const* options, int* pFailedCurveId)
      : m_geom(geom),
        m_tols(geom->getTessEpsCntrl()),
        m_givenPath(givenPath),
        m_attachment(attachment),
        m_pOptions(options),
        m_options(options ? *options : CreateSweptSolidOptions()),
        m_hasUpVec(!vecIsNull(m_options.getFrameUpVec())),
        m_pFailedCurveId(pFailedCurveId) {}

  Err preparePath();
  Err chooseTransports(OwnerArr<Transport>* given);
  Err checkCurves() const;
  Err attachProfile(OwnerArr<CurveLoop> const& profileLoops);
  Err addPieces(bool keepEndCapIds, ElementId gStyleId, ElementId materialId, Surface* startMiter, Surface* endMiter);
  Err joinPieces();
  Err removeDegenerateFaces();
  Err mergeCoincidentFaces();
  void updateEnvelopes();
  Err alignCaps();  // when the caller has an up direction; the path must have ends

 private:
  Err checkProfilePlanes(OwnerArr<CurveLoop> const& profileLoops, Plane const& across) const;
  Err placeFrame(XYZ const& pnt, XYZ const& tangent);
  Err setUpValidator(OwnerArr<CurveLoop> const& profileLoops);
  Err moveProfileTo(int curve);
  Err joinAt(int joint);
  bool shouldMerge(int before, int after, Face* startFace, Face* endFace) const;
  void addGapAtStart();
  Err failAt(int curve, Err err) const {
    if (m_pFailedCurveId) *m_pFailedCurveId = m_curves[curve]->getTag();
    return err;
  }

  Geometry* m_geom;
  TessEpsCntrl const& m_tols;
  CurveLoop const& m_givenPath;
  PathPlace m_attachment;
  CreateSweptSolidOptions const* m_pOptions;
  CreateSweptSolidOptions m_options;
  bool m_hasUpVec;
  int* m_pFailedCurveId;

  Owner<CurveLoop> m_trimmedPath;
  Arr<GCurve const*> m_curves;
  Plane m_pathPlane;
  bool m_pathIsPlanar = false, m_pathIsStraight = false, m_pathIsClosed = false;

  OwnerArr<Transport> m_ownTransports;
  OwnerArr<Transport>* m_transports = nullptr;
  bool m_transportsAreParallel = true;

  Frame m_startFrame, m_frame;  // at the attachment point, and where the profile has got to
  OwnerArr<CurveLoop> m_loops;  // the profile there
  double m_profileRadius = 0;
  SweepValidator m_validator;

  Arr<SweepSegmentFaces> m_pieces;  // by curve
  Arr<bool> m_startIsExact;         // whether the mitre at the start of the piece is
  bool m_endsDontMatch = false;     // of a closed path
  std::set<Face*> m_facesAtJoints;
};

// --- Path

Err SolidSweeper::preparePath() {
  CurveLoop const* path = &m_givenPath;
  // Without the trimmed copy the path is swept as it is.
  if (!fixGapsInSweepPath(m_givenPath, m_tols, &m_trimmedPath)) path = m_trimmedPath.get();

  Err const err = path->getPlane(&m_pathPlane, &m_tols, &m_pathIsStraight, /*useStrata=*/false);
  if (err && err != ERR_NOT_APPLICABLE)
    return A_FAIL(ERR_FAILURE, 5, "Cannot determine plane of sweep path, or path is non-planar.");
  m_pathIsPlanar = !err;
  m_pathIsClosed = !path->isOpen();

  path->getCurveArray(&m_curves);
  for (GCurve const* curve : m_curves) {
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Corrupt CurveLoop iterator.");
    if (curve->isDegenerate(m_tols.getShortCurveTol()) && !curve->isDegenerate(DOUBLE_EPS))
      return A_FAIL(ERR_FAILURE, 5, "Very short curve, non-degenerate in sweep path.");
  }
  if (m_attachment.curve >= m_curves.size()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "pathAttachmentCrvIdx is invalid.");
  return ERR_SUCCESS;
}

Err SolidSweeper::chooseTransports(OwnerArr<Transport>* given) {
  m_transports = &m_ownTransports;
  if (DebugModes::UseFrenetTransport.isSet()) {
    m_ownTransports = getTransportersListFrenet(m_tols, m_curves);
  } else if (DebugModes::UseHorizontalTransport.isSet()) {
    m_ownTransports = getTransportersListMaintainHorizontal(m_tols, m_curves, /*dirVec=*/nullptr);
  } else if (given) {
    m_transports = given;
  } else {
    m_ownTransports = getTransportersListDefault(m_tols, m_curves);
  }
  if (m_transports->size() != m_curves.size())
    return A_FAIL(ERR_FAILURE, 8, "pTransportersLoc is unset or incorrectly set in createSweptSolid.");

  for (int i = 0; i < m_curves.size(); ++i) {
    Transport const* const transport = (*m_transports)[i];
    if (!transport) return A_FAIL(ERR_FAILURE, 8, "pTransportersLoc was incorrectly set in createSweptSolid.");
    bool isAcceptable = false, isParallel = false;
    if (transport->isSweepPathCurveAcceptable(m_curves[i], &isAcceptable)) return ERR_FAILURE;
    if (!isAcceptable) return ERR_REFUSED;
    if (m_transportsAreParallel)
      m_transportsAreParallel = !transport->isParallel(m_curves[i], &isParallel) && isParallel;
  }
  return ERR_SUCCESS;
}

Err SolidSweeper::checkCurves() const {
  for (GCurve const* curve : m_curves) {
    if (curve->isDegenerate(DOUBLE_EPS) && curve->curveType() != GCT_LINE)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate, non-linear curves are not allowed in a sweep path");
  }
  return ERR_SUCCESS;
}

// --- Profile

Err SolidSweeper::attachProfile(OwnerArr<CurveLoop> const& profileLoops) {
  // The profile stands on the given path: the trimmed one may end a hair before the attachment point.
  GCurve const& given = *m_givenPath.getCurves()[m_attachment.curve];
  double range[2];
  given.getEndParams(range);
  if (m_attachment.param < range[0] - DOUBLE_EPS || m_attachment.param > range[1] + DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "createSweptSolid: pathAttachmentPar is out of range.");
  XYZ pnt, tangent;
  if (m_options.getCheckProfilePlanePerpToPath()) {
    given.evaluate(/*normalized=*/false, m_attachment.param, pnt, nullptr, nullptr, tangent);
    if (Err const err = checkProfilePlanes(profileLoops, Plane(tangent, pnt))) return err;
  }
  m_curves[m_attachment.curve]->evaluate(/*normalized=*/false, m_attachment.param, pnt, nullptr, nullptr, tangent);
  if (Err const err = placeFrame(pnt, tangent)) return err;
  for (int i = 0; i < profileLoops.size(); ++i) m_loops.append(profileLoops[i]->copy(/*keepTags=*/true));
  return setUpValidator(profileLoops);
}

static bool liesInPlane(CurveLoop const& loop, Plane const& plane) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    bool lies = false;
    if (curveLiesInPlane(curve.get(), plane, &lies) || !lies) return false;
  }
  return true;
}

Err SolidSweeper::checkProfilePlanes(OwnerArr<CurveLoop> const& profileLoops, Plane const& across) const {
  for (int i = 0; i < profileLoops.size(); ++i) {
    Plane plane;
    if (profileLoops[i]->getPlane(&plane, &m_tols, /*isDegenerate=*/nullptr, /*useStrata=*/false))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createSweptSolid: Profile curve does not lie in a plane.");
    if (!surfacesAreCoincident(&plane, &across) && !liesInPlane(*profileLoops[i], across))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "createSweptSolid: The profile sketch plane is misplaced or misaligned.");
  }
  return ERR_SUCCESS;
}

// y runs along the path, so that the profile lies in the plane of x and z.
Err SolidSweeper::placeFrame(XYZ const& pnt, XYZ const& tangent) {
  XYZ x, z;
  if (m_hasUpVec) {
    z = m_options.getFrameUpVec();
    if (z.unit() || !vecsAreOrthogonal(z, tangent))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency or invalid sweep option (m_frameUpVec).");
  } else {
    z = m_pathIsPlanar ? m_pathPlane.getNorm() : getOrientedOrthoVecFrom(tangent);
  }
  vecCross(tangent, z, x);
  m_startFrame = m_frame = Frame(pnt, x, tangent, z);
  return ERR_SUCCESS;
}

Err SolidSweeper::setUpValidator(OwnerArr<CurveLoop> const& profileLoops) {
  // To the pieces a planar path is one that turns about the frame's z axis, which a given up direction needn't be.
  bool const turnsAboutZ = m_pathIsStraight || vecsAreParallel(m_frame.m_z, m_pathPlane.getNorm());
  m_validator.m_pathIsPlanar = m_pathIsPlanar && turnsAboutZ;
  m_validator.m_transportsAreParallel = m_transportsAreParallel;
  m_validator.m_tessEpsCntrl = m_tols;
  m_validator.m_pProfileLoops = &profileLoops;
  m_validator.m_frame = m_frame;
  m_validator.m_pOptions = m_pOptions;
  return m_validator.getProfileWidths(&profileLoops, &m_frame, /*widthNeg=*/nullptr, /*widthPos=*/nullptr,
                                      &m_profileRadius)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

// --- Pieces

Err SolidSweeper::addPieces(bool keepEndCapIds, ElementId gStyleId, ElementId materialId, Surface* startMiter,
                            Surface* endMiter) {
  int const numCurves = m_curves.size();
  m_pieces.resize(numCurves);
  m_startIsExact.resize(numCurves);
  bool const allowCurved = m_options.getAllowCurvedMiterSurfs();
  for (int i = 0; i < numCurves; ++i) {
    if (moveProfileTo(i)) return failAt(i, ERR_TOPOLOGY);
    bool const isFirst = i == 0, isLast = i == numCurves - 1;
    int const before = !isFirst ? i - 1 : m_pathIsClosed ? numCurves - 1 : -1;
    int const after = !isLast ? i + 1 : m_pathIsClosed ? 0 : -1;
    auto const getCurve = [&](int k) { return k < 0 ? nullptr : m_curves[k]; };
    auto const getTransport = [&](int k) { return k < 0 ? nullptr : (*m_transports)[k]; };
    Err const err = createSweepAlongCurve(
        &m_loops, m_profileRadius, &m_frame, getCurve(before), m_curves[i], getCurve(after), getTransport(before),
        getTransport(i), getTransport(after), &m_validator, isFirst, isLast, &m_pieces[i], keepEndCapIds, m_geom,
        gStyleId, materialId, isFirst ? startMiter : nullptr, isLast ? endMiter : nullptr, allowCurved,
        allowCurved ? &m_startIsExact[i] : nullptr, /*pEndMiterSurfIsAccurate=*/nullptr, m_pOptions);
    if (err) return failAt(i, err == ERR_SINGULAR ? err : ERR_TOPOLOGY);
  }
  return ERR_SUCCESS;
}

// From the start of the curve before, or from the attachment point.
Err SolidSweeper::moveProfileTo(int curve) {
  PathPlace const from = curve == 0 ? m_attachment : PathPlace{curve - 1, m_curves[curve - 1]->getEndParam(0)};
  Trf trf;
  if (Err const err = Transport::getTransportTrf(m_curves, *m_transports, from.curve, from.param, curve,
                                                 m_curves[curve]->getEndParam(0), &trf))
    return err;
  if (Err const err = transformCurveLoops(trf, &m_loops)) return err;
  return m_frame.transform(trf);
}

// --- Joints

Err SolidSweeper::joinPieces() {
  // A full circle makes a ring without end faces.
  if (m_pieces.size() == 1 && !m_pieces[0].pStartFace && !m_pieces[0].pEndFace) return ERR_SUCCESS;
  for (int joint = m_pathIsClosed ? 0 : 1; joint < m_pieces.size(); ++joint)
    if (Err const err = joinAt(joint)) return err;
  if (m_endsDontMatch && m_options.getAddGapForMistmatchedClosedSweeps()) addGapAtStart();
  return ERR_SUCCESS;
}

Err SolidSweeper::joinAt(int joint) {
  int const before = joint > 0 ? joint - 1 : m_pieces.size() - 1;
  Face *const startFace = m_pieces[joint].pStartFace, *const endFace = m_pieces[before].pEndFace;
  if (!startFace || !endFace) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createSweptSolid");

  if (joint == 0 && !m_pathIsPlanar) {
    // The profile may have come back turned.
    if (matchCoincidentEdges(startFace, endFace, m_geom)) {
      if (m_options.getFailForClosedSweepWithMismatchedEnds()) return failAt(0, ERR_CLOSED_SWEEP);
      m_endsDontMatch = true;
      return ERR_SUCCESS;
    }
  } else if (!shouldMerge(before, joint, startFace, endFace)) {
    return ERR_SUCCESS;
  }
  if (addAdjacentFaces(startFace, endFace, &m_facesAtJoints)) return ERR_FAILURE;
  return mergeMiterFaces(startFace, endFace, m_geom) ? failAt(joint, ERR_FAILURE) : ERR_SUCCESS;
}

bool SolidSweeper::shouldMerge(int before, int after, Face* startFace, Face* endFace) const {
  bool const allowCurved = m_options.getAllowCurvedMiterSurfs();
  auto const areMitersEqual = [&] {
    return canMergeMiterFaces(m_curves[before], m_curves[after], m_profileRadius, &m_tols, allowCurved);
  };
  if (m_options.getUseOldCanMergeMiterFaces()) return areMitersEqual();

  if (!allowCurved) A_WARN(5, "miterSurfIsAccurateMap is being used when bAllowCurvedMiterSurfs is false.");
  if (m_startIsExact[after] && m_transportsAreParallel) {
    bool areJoined = false, haveSameCounts = false;
    if (facesShareAnEdge(startFace, endFace, &areJoined))
      return A_FAIL(false, 5, "facesShareAnEdge failed; miter faces will not be merged.");
    if (!areJoined && edgeCountsMatch(startFace, endFace, &haveSameCounts))
      return A_FAIL(false, 8, "edgeCountsMatch failed; interior faces will not be merged.");
    // Loops that were sewn may start elsewhere.
    if (haveSameCounts && miterCornersCoincide(startFace, endFace, m_tols.getVertexEps())) return true;
  }
  if (!areMitersEqual()) return false;
  Err const err = matchCoincidentEdges(startFace, endFace, m_geom);
  if (err && err != ERR_NOT_APPLICABLE) A_WARN(5, "matchCoincidentEdges failed; miter faces will not be merged.");
  return !err;
}

void SolidSweeper::addGapAtStart() {
  if (addGapForMismatchedClosedSweep(m_curves[0], m_pieces[0].pStartFace, m_curves.back(), m_pieces.back().pEndFace,
                                     m_geom))
    A_WARN(8,
           "Unable to add a small gap between mismatched start and end faces of a closed sweep; the resulting geometry "
           "may cause problems.");
}

// --- The whole geometry

Err SolidSweeper::removeDegenerateFaces() {
  if (!m_options.getAllowDegenLinesAtEnd()) return ERR_SUCCESS;
  Arr<Face*> faces;
  for (ActiveFaceIter it(m_geom); !it.isDone(); it.increment())
    if (faceIsDegenerate(it.data(), m_tols)) faces.append(it.data());
  if (faces.empty()) return ERR_SUCCESS;

  for (int i = faces.size() - 1; i >= 0; --i) {
    bool isRemoved = false;
    if (fixFaceDegeneracies(m_geom, faces[i], /*version=*/0, /*keepUniformLoops=*/false, /*splitIntoFaces=*/true,
                            &isRemoved))
      return ERR_FAILURE;
  }
  for (ActiveFaceIter it(m_geom); !it.isDone(); it.increment())
    if (faceIsDegenerate(it.data(), m_tols)) return A_FAIL(ERR_SUCCESS, 5, "Failed to remove all degen faces.");
  return ERR_SUCCESS;
}

Err SolidSweeper::mergeCoincidentFaces() {
  MergeFacesOptions const options = {m_options.getValidateMergedFaces(),
                                     m_options.getCheckForGeometricInaccuraciesBeforeMergingFaces(), /*m_mode=*/0};
  Err const err = m_geom->mergeCoincFaces(/*mergeEdges=*/true, /*candidates=*/nullptr, /*targets=*/nullptr, &options);
  return err && err != ERR_INVALID_RESULT ? ERR_FAILURE : err;
}

void SolidSweeper::updateEnvelopes() {
  for (Face* face : m_facesAtJoints)
    if (face->isActive()) face->updateEnvelope(/*updateLoops=*/true);
}

Err SolidSweeper::alignCaps() {
  bool const hasCaps = m_pieces[0].pStartFace != nullptr;  // a full circle has none, even as an open path
  if (!m_hasUpVec || !m_pathIsPlanar || m_pathIsClosed || !hasCaps) return ERR_SUCCESS;
  Err const err = reparametrizeEndFaces(m_givenPath, m_attachment.curve, m_attachment.param, &m_startFrame,
                                        m_transports, {m_pieces[0].pStartFace, m_pieces.back().pEndFace});
  return err ? ERR_FAILURE : ERR_SUCCESS;
}

}

Err createSweptSolid(Geometry* geom, CurveLoop const& path, OwnerArr<Transport>* pTransportersLoc,
                     int pathAttachmentCrvIdx, double pathAttachmentPar, OwnerArr<CurveLoop> const& profileLoops,
                     Surface* pStartMiterSurf, Surface* pEndMiterSurf, bool mergeCoincidentFaces, bool keepEndCapIds,
                     ElementId gStyleId, ElementId materialId, CreateSweptSolidOptions const* options,
                     int* pFailedCurveId) {
  if (pFailedCurveId) *pFailedCurveId = -1;
  if (!geom || pathAttachmentCrvIdx < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for createSweptSolid.");
  bool const hasUserMiters = pStartMiterSurf || pEndMiterSurf;
  if (hasUserMiters && !path.isOpen())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "createSweptSolid: Optional mitering surf's not allowed for closed sweep paths.");

  SolidSweeper sweeper(geom, path, {pathAttachmentCrvIdx, pathAttachmentPar}, options, pFailedCurveId);
  if (Err const err = sweeper.preparePath()) return err;
  if (Err const err = sweeper.chooseTransports(pTransportersLoc)) return err;
  if (Err const err = sweeper.checkCurves()) return err;
  if (Err const err = sweeper.attachProfile(profileLoops)) return err;
  if (Err const err = sweeper.addPieces(keepEndCapIds, gStyleId, materialId, pStartMiterSurf, pEndMiterSurf))
    return err;
  if (Err const err = sweeper.joinPieces()) return err;
  if (Err const err = sweeper.removeDegenerateFaces()) return err;
  if (mergeCoincidentFaces) {
    if (Err const err = sweeper.mergeCoincidentFaces()) return err;
  }
  sweeper.updateEnvelopes();
  return hasUserMiters ? ERR_SUCCESS : sweeper.alignCaps();
}

Err fixGapsInSweepPath(CurveLoop const& path, TessEpsCntrl const& tol, Owner<CurveLoop>* pFixedPath) {
  if (!pFixedPath) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for fixGapsInSweepPath.");
  *pFixedPath = path.copy(/*keepTags=*/true);
  OwnerArr<GCurve> removed;
  if ((*pFixedPath)
          ->trimCurvesToNbrs(TrimCurvesOptions(tol).doNotRemoveShortCurves().doNotRemoveOverlaps(), &removed,
                             /*cleanUp=*/true)) {
    pFixedPath->reset();
    return A_FAIL(ERR_FAILURE, 5, "trimCurvesToNbrsfailed in fixGapsInSweepPath.");
  }
  return ERR_SUCCESS;
}
