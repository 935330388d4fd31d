/*
 * Walks a node tree and grows one box around it. A box the node can give directly ends the
 * descent; otherwise faces, edges and instances have their own ways, and other nodes pass on to
 * their children. Curved faces add points inside their edges, from exact extrema if these can be
 * found and from a sampled grid if not.
 */
#include "pictor/nodes/GOutliner.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/draw/GArray.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

GOutliner::GOutliner(GView const*, void const*, int) {}

void GOutliner::resetOutline(Outline const* start) { m_outline = start ? *start : Outline(); }

void GOutliner::addGNode(GNode const& node) {
  bool const isFace = node.getGNodeType() == GNT_FACE;
  if (isFace && !static_cast<GFace const&>(node).isActive()) return;
  if (Outline box; node.getBoundingBoxDirectly(&box)) return m_outline.add(box);

  if (isFace) return addGFace(static_cast<GFace const&>(node));
  if (node.getGNodeType() == GNT_EDGE) return addGEdge(static_cast<GEdge const&>(node));
  // Tested by class, so that derived instances such as arrays come here too. The loop below would
  // find nothing in them, because the symbol is not a sub-node.
  if (node.isKindOf(GInstance::s_GetARunTimeClass())) return addGInstance(static_cast<GInstance const&>(node));
  for (int i = 0; i < node.numSubNodes(); ++i)
    if (GNode const* subNode = node.getSubNode(i)) addGNode(*subNode);
}

void GOutliner::addGInstance(GInstance const& instance) {
  GNode const* const symbol = instance.getSymbolGRep(nullptr);
  Outline box;
  // A nonzero result means the symbol has nothing to box, and the instance then adds nothing.
  if (!symbol || computeOutline(symbol, &box)) return;
  auto const* const array = instance.getGNodeType() == GNT_ARRAY ? static_cast<GArray const*>(&instance) : nullptr;
  Trf place = instance.getTrf();
  for (int i = 0; i < (array ? array->getNumCopies() : 1); ++i) {
    Outline placed = box;
    placed.transform(place);
    m_outline.add(placed);
    // The step accumulates: copy 0 stands at the instance's own place, copy 2 has two steps added.
    if (array) Trf::concatTrf(place, array->getStepTrf(), &place);
  }
}

void GOutliner::addGEdge(GEdge const& edge) {
  if (!edge.isActive()) return;
  double pnt[3];
  for (int i = 0; i < edge.numPnts() && !edge.getEdgePntXyz(i, pnt); ++i) m_outline.addPoint(pnt);
}

void GOutliner::addGFace(GFace const& face) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop)) addGEdge(*edge);
  addGFaceInterior(face);
}

void GOutliner::addGFaceInterior(GFace const& face) {
  // A planar face can't reach beyond the box of its boundary, so the edges are enough.
  if (face.isPlanar()) return;
  Arr<double[3]> axes;
  for (int i = 0; i < 3; ++i) axes.append(vecGetBasis(i));
  Arr<Arr<UV>> extrema[2];
  // The surface can touch its box between the edges only where it is extreme along x, y or z,
  // hence the three basis vectors.
  if (face.findInteriorExtremaInDirections(axes, &extrema[0], &extrema[1])) return addSampledSurface(face);
  for (Arr<Arr<UV>> const& ofAxes : extrema)
    for (Arr<UV> const& uvs : ofAxes)
      for (UV const& uv : uvs) {
        double pnt[3];
        face.evaluate(uv, pnt, nullptr, nullptr, nullptr);
        m_outline.addPoint(pnt);
      }
}

// The way out when the extrema can't be found: a grid over the whole envelope, with a margin for what it misses.
void GOutliner::addSampledSurface(GFace const& face) {
  constexpr int COUNT = 17;
  Envelope envelope;
  double corners[2][2];
  if (face.getEnvelope(&envelope) || envelope.getCorners(corners)) return;
  auto evaluate = [&](double i, double j, double* pnt) {
    // Grid indices become fractions of the envelope: 8 gives 0.5. They are doubles so that half
    // steps can reach the middle of a cell.
    double const at[2] = {i / (COUNT - 1), j / (COUNT - 1)};
    double uv[2];
    for (int c = 0; c < 2; ++c) uv[c] = corners[0][c] + at[c] * (corners[1][c] - corners[0][c]);
    face.evaluate(uv, pnt, nullptr, nullptr, nullptr);
  };

  Outline box;
  // Corners are kept because up to four cells share each: 289 grid points serve 256 cells.
  double grid[COUNT][COUNT][3];
  for (int i = 0; i < COUNT; ++i)
    for (int j = 0; j < COUNT; ++j) {
      evaluate(i, j, grid[i][j]);
      box.addPoint(grid[i][j]);
    }
  double bulge = 0;
  for (int i = 0; i + 1 < COUNT; ++i)
    for (int j = 0; j + 1 < COUNT; ++j) {
      double middle[3], mean[3];
      evaluate(i + 0.5, j + 0.5, middle);
      for (int c = 0; c < 3; ++c)
        mean[c] = (grid[i][j][c] + grid[i + 1][j][c] + grid[i][j + 1][c] + grid[i + 1][j + 1][c]) / 4;
      // Measures how far the surface departs from the average of its cell's corners; the largest
      // departure stands for what the grid may miss.
      bulge = std::max(bulge, vecDist(middle, mean));
    }
  // Twice the largest departure: 0.1 widens the box by a margin of 0.2.
  box.addMargin(2 * bulge);
  m_outline.add(box);
}

Err GOutliner::computeOutline(GNode const* node, Outline* out, GView const*, void const*) {
  GOutliner outliner;
  if (node) outliner.addGNode(*node);
  *out = outliner.m_outline;
  return out->isEmpty() ? ERR_FAILURE : ERR_SUCCESS;
}

Err GOutliner::computeAndSetBBox(GNode* node, GView const* view, void const* exclusions) {
  if (!node) return ERR_BAD_ARGUMENTS;
  Outline box;
  Err const err = computeOutline(node, &box, view, exclusions);
  // A failure resets the cache, so that no box of earlier geometry outlives it.
  node->m_info.m_box.reset(err ? nullptr : new Outline(box));
  return err;
}
