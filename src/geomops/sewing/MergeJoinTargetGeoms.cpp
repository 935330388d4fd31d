#include "geomops/sewing/MergeJoinTargetGeoms.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanSolids.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/sewing/SewShell.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/CurveValidation.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "MergeJoinTargetGeoms";

static bool isUsable(GCurve const* curve) {
  return GNodeInputValidation::isBoundCurve(curve) && GNodeInputValidation::isCurveNotDegenerate(curve);
}

// How far the cross-section of a body at a place of its curve reaches in the direction from there.
static Err getExtensionDist(GCurve const* pCurve, double const endPnt[3], double const dir[3],
                            Geometry const* pOtherGeom, GCurve const* pOtherCurve, double otherParam, double* pDist) {
  if (pDist) *pDist = 0;
  if (!isUsable(pCurve) || !endPnt || !dir || !pOtherGeom || !isUsable(pOtherCurve) || !pDist) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getExtensionDist.");
  }
  XYZ centre, along;
  pOtherCurve->evaluate(/*normalized=*/false, otherParam, centre, along);
  Face* cutFace = nullptr;
  Owner<Geometry> half;
  for (XYZ const& normal : {along, -along}) {  // at an end of the body only one side has anything
    half.reset(pOtherGeom->cutWithPlane(Plane(normal, centre), CutWithPlaneOptions().setNoGeomGenerator(true),
                                        /*fullyInside=*/nullptr, &cutFace));
    if (half && cutFace) break;
  }
  if (!half || !cutFace) return A_FAIL(ERR_FAILURE, 5, "Cut plane does not intersect geometry.");

  Arr<Face*> pieces;
  if (splitDisjointContoursIntoSeparateFaces(cutFace, half.get(), /*keepFirstOnFace=*/true, /*addToGeometry=*/true,
                                             /*split=*/nullptr, &pieces)) {
    return ERR_FAILURE;
  }
  pieces.insert(0, cutFace);
  Face const* chosen = cutFace;
  double least = UNSET_DOUBLE;
  for (Face const* piece : pieces) {
    if (pieces.size() == 1) break;
    XYZ pnt;
    if (piece->evaluateAtCenterOfEnvelope(pnt)) return ERR_FAILURE;
    double const dist = vecDist(pnt, centre);
    if (dist < least) {
      least = dist;
      chosen = piece;
    }
  }
  for (ConstEdgeLoopIter it(chosen); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(chosen);
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      XYZ pnt;
      chosen->evaluate(it.data()->getPnt(i)[side], pnt);
      *pDist = std::max(*pDist, vecDot(pnt - centre, XYZ(dir)));
    }
  }
  return ERR_SUCCESS;
}

namespace {

struct Target {
  Target(Geometry const* source, crs::Set<Face const*> const& sourceFaces, GCurve const* curve, WhichEnd end)
      : m_source(source), m_sourceFaces(sourceFaces), m_curve(curve), m_end(end) {}

  Geometry const* m_source;
  crs::Set<Face const*> const& m_sourceFaces;
  GCurve const* m_curve;
  WhichEnd m_end;

  // At the join. The direction points out of the end, or along the curve inside it.
  double m_param = 0;
  XYZ m_pnt, m_derivative, m_dir;
  bool m_isExtended = false;

  Owner<Geometry> m_copy;
  crs::Set<int> m_tags;  // of the copied target faces

  XYZ getDirAlongCurve() const { return m_end == START_OF_EDGE ? -m_dir : m_dir; }
};

class TargetJoiner {
 public:
  TargetJoiner(Target& target0, Target& target1, Geometry* result)
      : m_targets{&target0, &target1}, m_result(result), m_resultGenerator(result->getCurGeomGenerator()) {
    m_result->setCurGeomGenerator(&m_generator);
  }
  ~TargetJoiner() {
    m_result->setCurGeomGenerator(m_resultGenerator);
    for (Target* target : m_targets) target->m_copy.reset();  // before the generator
  }
  TargetJoiner(TargetJoiner const&) = delete;

  Err join(GCurve const* joinCurve, WhichEnd joinEnd) {
    for (int i : {0, 1})
      if (Err const err = findJoinEnd(*m_targets[i], *m_targets[1 - i])) return err;
    if (Err const err = findWhatToExtend()) return err;
    for (int i : {0, 1})
      if (Err const err = copy(*m_targets[i], i)) return err;
    for (int i : {0, 1}) {
      if (!m_targets[i]->m_isExtended) continue;
      if (Err const err = extend(*m_targets[i], *m_targets[1 - i])) return err;
    }
    if (Err const err = unite()) return err;
    keepTargetFaces();
    return choosePieces(joinCurve, joinEnd);
  }

 private:
  // The join

  static Err findJoinEnd(Target& target, Target const& other) {
    if (target.m_end != NOT_AN_ENDPOINT) {
      target.m_param = target.m_curve->getEndParam(target.m_end);
    } else {
      XYZ pnt, foot;
      other.m_curve->evaluate(/*normalized=*/false, other.m_curve->getEndParam(other.m_end), pnt);
      if (Err const err = target.m_curve->projectPoint(pnt, foot, &target.m_param)) return err;
    }
    target.m_curve->evaluate(/*normalized=*/false, target.m_param, target.m_pnt, target.m_derivative);
    target.m_dir = target.m_end == START_OF_EDGE ? -target.m_derivative : target.m_derivative;
    if (target.m_derivative.length() <= DOUBLE_EPS || target.m_dir.unit()) {
      return A_FAIL(ERR_FAILURE, 5, "Singular point on curve.");
    }
    return ERR_SUCCESS;
  }

  Err findWhatToExtend() {
    Target &first = *m_targets[0], &second = *m_targets[1];
    if (vecsAreParallel(first.m_dir, second.m_dir)) {
      if (vecDist(first.m_pnt, second.m_pnt) >= m_result->getVertexTol()) {
        A_WARN(5,
               "Curves are tangent but curve points are not coincident; the algorithm probably needs to be changed for "
               "this case.");
      }
      return ERR_SUCCESS;
    }
    for (Target* target : m_targets) target->m_isExtended = target->m_end != NOT_AN_ENDPOINT;
    return ERR_SUCCESS;
  }

  // Copies, which get their tags from one generator

  Err copy(Target& target, int index) {
    target.m_copy.reset(new Geometry(*target.m_source));
    target.m_copy->setCurGeomGenerator(&m_generator);
    crs::Map<Face const*, Face*> copies;
    if (Err const err = target.m_copy->copyFacesFromGeom(
            target.m_source, /*faceTags=*/nullptr, /*extraKey=*/index, /*copyTags=*/false, &copies,
            /*edgeMap=*/nullptr, /*numCopiedFaces=*/nullptr, /*faceHistKey0=*/-1, /*withNeighbours=*/false,
            /*withRegions=*/false)) {
      return err;
    }
    for (auto const& [source, copied] : copies)
      if (target.m_sourceFaces.contains(source)) target.m_tags.insert(copied->getTag());
    return ERR_SUCCESS;
  }

  // Extension

  // The faces square to the curve that lie farthest out.
  static Err findEndFaces(Target const& target, crs::Set<Face*>* endFaces) {
    bool const isStart = target.m_end == START_OF_EDGE;
    double extreme = isStart ? UNSET_DOUBLE : -UNSET_DOUBLE;
    for (ActiveFaceIter it(target.m_copy.get()); !it.isDone(); it.increment()) {
      Face* const face = it.data();
      if (face->surfaceType() != SURF_TYPE_PLANE) continue;
      auto const* const plane = surfaceCast<Plane>(face->getSurface());
      if (!plane) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType and downcast.");
      if (!vecsAreParallel(plane->getNorm(), target.m_dir)) continue;
      XYZ foot;
      double t;
      if (Err const err = target.m_curve->projectPoint(plane->getOrigin(), foot, &t)) return err;
      double const gain = isStart ? extreme - t : t - extreme;
      if (gain < -DOUBLE_EPS) continue;
      if (gain > DOUBLE_EPS) {
        endFaces->clear();
        extreme = t;
      }
      endFaces->insert(face);
    }
    return ERR_SUCCESS;
  }

  static double findNewEndParam(Target const& target, double dist) {
    double const step = dist / target.m_derivative.length();
    double period, range[2];
    bool const isPeriodic = target.m_curve->isParamCyclic(&period);
    target.m_curve->getEndParams(range);
    if (target.m_end == START_OF_EDGE) {
      double const param = target.m_param - step;
      return isPeriodic ? std::max(param, range[1] - period) : param;
    }
    double const param = target.m_param + step;
    return isPeriodic ? std::min(param, range[0] + period) : param;
  }

  static Err extend(Target& target, Target const& other) {
    crs::Set<Face*> endFaces;
    if (Err const err = findEndFaces(target, &endFaces)) return err;
    if (endFaces.empty()) return A_FAIL(ERR_SUCCESS, 5, "No end faces to extend; proceeding without extension.");

    double dist;
    if (getExtensionDist(target.m_curve, target.m_pnt, target.m_dir, other.m_source, other.m_curve, other.m_param,
                         &dist)) {
      A_WARN(5, "Cannot determine extension distance; using 1'.");
      dist = 1;
    }
    if (dist < DOUBLE_EPS) return ERR_SUCCESS;

    XYZ pnt, normal;
    target.m_curve->evaluate(/*normalized=*/false, findNewEndParam(target, dist), pnt, normal);
    if (target.m_end == START_OF_EDGE) normal = -normal;
    if (normal.unit()) return A_FAIL(ERR_FAILURE, 5, "Cannot create a plane.");
    Face const newEnd(/*hist=*/nullptr, new Plane(normal, pnt), /*geom=*/nullptr, /*normalFlipped=*/false);
    Arr<Face const*> targetFaces;
    targetFaces.append(&newEnd);
    return SewShell(target.m_copy.get(), &targetFaces, &endFaces, SSD_ALONG_NORMAL, /*pNewFaces=*/nullptr,
                    /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/true);
  }

  // Union

  Err unite() {
    m_result->transferContent(m_targets[0]->m_copy.get());
    Err const err = booleanSolidsAbsorbSecondOperand(m_result, m_targets[1]->m_copy.get(), BtUnion,
                                                     BooleanOptionsAbsorb(), /*bGeom0Inverted=*/false,
                                                     /*bGeom1Inverted=*/false, &m_absorbedTags);
    if (err) m_result->removeAll();
    return err;
  }

  // Null: the face comes from no target face.
  Target const* findTarget(Face const* face) const {
    Arr<int> tags;
    tags.append(face->getTag());
    auto const absorbed = m_absorbedTags.find(face->getTag());
    if (absorbed != m_absorbedTags.end()) tags.appendAll(absorbed->second.getTags());
    for (Target const* target : m_targets)
      for (int tag : tags)
        if (target->m_tags.contains(tag)) return target;
    return nullptr;
  }

  void keepTargetFaces() {
    Arr<Face*> others;
    for (ActiveFaceIter it(m_result); !it.isDone(); it.increment()) {
      if (findTarget(it.data()))
        m_keptFaces.append(it.data());
      else
        others.append(it.data());
    }
    for (Face* face : others) face->setInactive(true);
  }

  // Target faces in several pieces

  Err choosePieces(GCurve const* joinCurve, WhichEnd joinEnd) {
    XYZ pnt, joinDir;
    joinCurve->evaluate(/*normalized=*/false, joinCurve->getEndParam(joinEnd), pnt, nullptr, nullptr, joinDir);
    if (joinEnd == START_OF_EDGE) joinDir = -joinDir;
    for (Face* face : m_keptFaces) {
      Arr<Face*> pieces;
      if (Err const err = splitDisjointContoursIntoSeparateFaces(face, m_result, /*keepFirstOnFace=*/true,
                                                                 /*addToGeometry=*/true, /*split=*/nullptr, &pieces)) {
        return err;
      }
      if (pieces.empty()) continue;
      pieces.insert(0, face);
      Target const& target = *findTarget(face);
      double const agreement = vecDot(joinDir, target.getDirAlongCurve());
      if (std::abs(agreement) <= TENTH_DEGREE) {
        A_WARN(8, "Singular case in mergeJoinTargetGeoms; result may be incorrect.");
        continue;
      }
      if (Err const err = keepOnePiece(pieces, *target.m_curve, /*isFirst=*/agreement > 0)) return err;
    }
    return ERR_SUCCESS;
  }

  // The first one along the curve, or the last.
  static Err keepOnePiece(Arr<Face*> const& pieces, GCurve const& curve, bool isFirst) {
    Face* chosen = nullptr;
    double extreme = isFirst ? UNSET_DOUBLE : -UNSET_DOUBLE;
    for (Face* piece : pieces) {
      XYZ pnt, foot;
      double t;
      if (Err const err = piece->evaluateAtCenterOfEnvelope(pnt)) return err;
      if (Err const err = curve.projectPoint(pnt, foot, &t)) return err;
      if (isFirst ? t >= extreme : t <= extreme) continue;
      extreme = t;
      chosen = piece;
    }
    if (!chosen) return A_FAIL(ERR_FAILURE, 8, "extremeNFIdx was not set.");
    for (Face* piece : pieces)
      if (piece != chosen) piece->setInactive(true);
    return ERR_SUCCESS;
  }

  LocalGeomGenerator m_generator;
  Target* m_targets[2];
  Geometry* m_result;
  GeomGenerator* m_resultGenerator;  // of the caller
  crs::Map<int, AbsorbedTags> m_absorbedTags;
  Arr<Face*> m_keptFaces;
};

}

Err mergeJoinTargetGeoms(Geometry const* pTargetGeom0, crs::Set<Face const*> const& targetFaces0, GCurve const* pCurve0,
                         WhichEnd end0, Geometry const* pTargetGeom1, crs::Set<Face const*> const& targetFaces1,
                         GCurve const* pCurve1, WhichEnd end1, GCurve const* pJoinCurve, WhichEnd joinEnd,
                         Geometry* pResult) {
  if (pResult) pResult->removeAll();
  if (!pTargetGeom0 || !pTargetGeom1 || targetFaces0.empty() || targetFaces1.empty() || !isUsable(pCurve0) ||
      !isUsable(pCurve1) || !isUsable(pJoinCurve) || (end0 == NOT_AN_ENDPOINT && end1 == NOT_AN_ENDPOINT) ||
      joinEnd == NOT_AN_ENDPOINT || !pResult) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for mergeJoinTargetGeoms.");
  }
  Target target0(pTargetGeom0, targetFaces0, pCurve0, end0), target1(pTargetGeom1, targetFaces1, pCurve1, end1);
  return TargetJoiner(target0, target1, pResult).join(pJoinCurve, joinEnd);
}
