/*
 * Makes one side face of a swept blend from the curves that its sections contribute along a path.
 * The surface is made first, together with the images of its four borders; the face then takes the
 * surface, and addEdges turns the images into edges that close a single loop. A border that
 * narrows to a point gets no edge. Finally a face on a Hermite or ruled surface is refused if it
 * cuts itself. computeFixedSizeSectionParameters divides the spans between sections further, which
 * the face uses only in a debug mode.
 */
#include "solids/blends/CreateMultiSectionSweptBlendFace.h"

#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "intersection/surfaceSurface/DisallowedIntersections.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendDebugModes.h"
#include "solids/blends/BlendFaceEdges.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendSurface.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/Transport.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// What a side face is made from. The first or the last curve is null where the face narrows to its start point there.
struct SideFaceInput {
  GCurve const* path;
  Transport const* transport;
  Arr<double> const& params;
  Arr<GCurve const*> const& curves;
  // Read only where the first or the last curve is null, and must be given there.
  double const* starts[2];
  CreateSweptSolidOptions const* options;
};

Err makeSideSurface(SideFaceInput const& input, TessEpsCntrl const& tols, Owner<Surface>* surface, bool* normalFlipped,
                    SweptBlendSurfUVData* images) {
  Arr<GCurve const*> profiles = input.curves;
  // These own the replacement lines. They must live until the surface is made, because profiles
  // holds plain pointers to them.
  Owner<GLine> points[2];
  for (int end : {0, 1}) {
    GCurve const*& profile = end == 0 ? profiles.front() : profiles.back();
    if (profile) continue;
    // A line from the point to itself takes the place of the missing curve, so that there is still
    // one profile for each parameter.
    points[end].reset(new GLine(input.starts[end], input.starts[end]));
    profile = points[end].get();
  }
  // Both ends are filled by now, so a null that is left belongs to a section in between, where no
  // point is allowed.
  if (profiles.find(nullptr) >= 0) return A_FAIL(ERR_FAILURE, 5, "Invalid blend curve");

  bool const hasFixedSize = DebugModes::FormElem_MSSB_ComputeFixedSizeHermites.isSet();
  Arr<double> fixedParams;
  if (hasFixedSize && computeFixedSizeSectionParameters(input.path, input.params, tols, &fixedParams))
    return ERR_FAILURE;
  // The pointer to fixedParams is passed in either case, but the array is empty unless
  // hasFixedSize is set.
  Err const err = createMultiSectionSweptBlendSurface(
      input.path, /*extendedPathParams=*/nullptr, input.params, profiles, *input.transport, tols,
      /*bSetSurfEnvelope=*/true, surface, normalFlipped, /*poSideCurve0=*/nullptr, /*poSideCurve1=*/nullptr, images,
      input.options, hasFixedSize, &fixedParams);
  // Handed on as it is, so that a caller can tell a singular surface from the other failures,
  // which all become ERR_FAILURE.
  if (err == ERR_SINGULAR) return err;
  return err || !*surface ? ERR_FAILURE : ERR_SUCCESS;
}

struct SideFaceEdges {
  Edge* profiles[2];  // at the bottom and at the top
  Edge* rulings[2];   // from the start and from the end of the profiles
};

struct SideFaceEdgeHists {
  EdgeHist const* profiles[2];
  EdgeHist const* rulings[2];
};

// Around the face they follow each other as bottom, end, top, start.
Err addEdges(Face* face, SideFaceInput const& input, SweptBlendSurfUVData const& images, SideFaceEdgeHists const& hists,
             Geometry* geometry, SideFaceEdges* edges) {
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  if (!loop) return A_FAIL(ERR_FAILURE, 5, "Cannot add loop to face");
  for (int side : {0, 1}) {
    GCurve const* const curve = side == 0 ? input.curves.front() : input.curves.back();
    Edge*& edge = edges->profiles[side];
    if (!curve) {
      // An edge that the caller passed for this border is dropped, and on success the caller gets
      // null back.
      edge = nullptr;
      continue;
    }
    // The loop follows the bottom edge and the end ruling forwards and comes back along the other
    // two, hence the flip for the top here and for the start ruling below.
    if (provideBlendFaceEdge(geometry, face, images.m_profileUVs[side], hists.profiles[side], /*flip=*/side == 1,
                             curve->curveType() == GCT_ARC, &edge))
      return ERR_FAILURE;
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  for (int end : {0, 1}) {
    Edge*& edge = edges->rulings[end];
    if (provideBlendFaceEdge(geometry, face, images.m_sideUVs[end], hists.rulings[end], /*flip=*/end == 0,
                             images.m_sideIsArc[end], &edge))
      return ERR_FAILURE;
    // At this point the loop holds bottom, top, start, so the end ruling belongs right behind the
    // first edge. Without a bottom edge it holds top, start; appending gives top, start, end,
    // which is the same ring as end, top, start.
    if (end == 1 && edges->profiles[0]) {
      edge->insertAfter(loop->first(), face, /*updateEnvelopes=*/false);
    } else {
      loop->append(edge, /*updateEnvelopes=*/false);
    }
  }
  return ERR_SUCCESS;
}

bool cutsItself(Face const* face, TessEpsCntrl const& tols) {
  SurfaceType const type = face->surfaceType();
  // Other surface types aren't tested and count as not cutting themselves.
  if (type != SURF_TYPE_HERMITESURF && type != SURF_TYPE_RULEDSURF) return false;
  bool isFound = false;
  if (facesOrSurfsHaveDisallowedIntersection(face, /*surface1=*/nullptr, face, /*surface2=*/nullptr, &tols, &isFound,
                                             /*skipAnalyticPair=*/nullptr))
    return A_FAIL(false, 5, "Check for self-intersecting face failed; proceeding, assuming that face is valid.");
  return isFound;
}

}

Err createMultiSectionSweptBlendFace(GCurve const* path, Transport const* transport, Arr<double> const& params,
                                     Arr<GCurve const*> const& curves, double const* firstStartPoint,
                                     double const* lastStartPoint, EdgeHist const* bottomEdgeHist,
                                     EdgeHist const* topEdgeHist, EdgeHist const* startEdgeHist,
                                     EdgeHist const* endEdgeHist, FaceHist const* faceHist, Geometry* geometry,
                                     Face** outFace, Edge** bottomEdge, Edge** topEdge, Edge** startEdge,
                                     Edge** endEdge, CreateSweptSolidOptions const* options) {
  // After a failure outFace is null, while the four edge pointers of the caller keep the values
  // they came with.
  if (outFace) *outFace = nullptr;
  if (!path || !transport || !geometry || curves.size() < 2 || params.size() != curves.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSweptBlendFace");
  SideFaceInput const input = {path, transport, params, curves, {firstStartPoint, lastStartPoint}, options};
  TessEpsCntrl const& tols = geometry->getTessEpsCntrl();
  Owner<Surface> surface;
  bool normalFlipped = false;
  SweptBlendSurfUVData images;
  if (Err const err = makeSideSurface(input, tols, &surface, &normalFlipped, &images)) return err;

  // The face takes over the surface, so the local owner must let go of it.
  auto* const face = new Face(faceHist, surface.release(), geometry, normalFlipped);
  SideFaceEdgeHists const hists = {{bottomEdgeHist, topEdgeHist}, {startEdgeHist, endEdgeHist}};
  // The edge pointers are read before they are written. All four must be given, and each must
  // already hold null or an edge.
  SideFaceEdges edges = {{*bottomEdge, *topEdge}, {*startEdge, *endEdge}};
  if (Err const err = addEdges(face, input, images, hists, geometry, &edges)) return err;
  // The edges went in without updating envelopes, so this catches up for the loop and the face
  // before the test for self-intersection.
  face->updateEnvelope(/*updateLoops=*/true);
  if (cutsItself(face, tols)) return ERR_INVALID_RESULT;

  if (outFace) *outFace = face;
  *bottomEdge = edges.profiles[0];
  *topEdge = edges.profiles[1];
  *startEdge = edges.rulings[0];
  *endEdge = edges.rulings[1];
  return ERR_SUCCESS;
}

Err computeFixedSizeSectionParameters(GCurve const* path, Arr<double> const& params, TessEpsCntrl const& tol,
                                      Arr<double>* out) {
  // Cleared before params is read, so the two must not be the same array.
  out->clear();
  if (!path || params.size() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  TessellationTols const tols(tol);
  out->append(params[0]);
  for (int i = 0; i + 1 < params.size(); ++i) {
    double const range[2] = {params[i], params[i + 1]};
    int count = 0;
    if (Err const err = path->getNumTessPnts(tols, &count, range)) return err;
    // The count includes both ends of the span, which makes count - 1 steps. For params 0, 1, 3
    // with counts 3 and 2 the steps are 0.5 and 2, and out becomes 0, 0.5, 1, 3.
    double const step = (range[1] - range[0]) / (count - 1);
    // Starts at 1 because the first value of the span is already there as the end of the previous
    // one. Each value builds on the last, so rounding can add up and the given parameters may be
    // met only approximately.
    for (int k = 1; k < count; ++k) out->append(out->back() + step);
  }
  return ERR_SUCCESS;
}
