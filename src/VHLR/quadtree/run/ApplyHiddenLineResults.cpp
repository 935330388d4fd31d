/*
 * Carries the visible and hidden pieces of one instance over to its copy. The copy is collected
 * anew, which gives its lines and faces the indices of their originals, and each result then finds
 * its counterpart by index. Pieces are grouped by line, hidden ones are added as further nodes,
 * and visible ones decide where the copy's line is split and which parts show. What is left
 * without a result is hidden, or loses its hatching, apart from a few flagged lines.
 */
#include "VHLR/quadtree/run/ApplyHiddenLineResults.h"

#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/GRepCollectorVHLR.h"
#include "VHLR/quadtree/run/OutputNodes.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

namespace {

// By the index of the line from which they were cut.
using PieceMap = crs::Map<int, OwnerArr<LineVHLR>>;

// The objects of the copy: each has the index of its original.
struct CopyObjects {
  OwnerArr<LineVHLR> m_lines;
  OwnerArr<FaceVHLR> m_faces;
};

// Collects with the view direction and cut plane origin that the instance recorded, so that
// direction-dependent choices fall out as they did for the originals. Otherwise the indices could
// shift, and results would land on the wrong lines.
void collectCopy(ViewRegistryVHLR& registry, GRep* copy, GInstanceVHLR& instance, AuxDataVHLR& view,
                 CopyObjects& objects) {
  XYZ dir, origin;
  view.store(dir, origin);
  view.setDir(instance.m_viewDir);
  view.setCutPlaneOrigin(instance.m_cutPlaneOrigin);
  view.getGFilterTestData()->resetDetailLevel(copy);
  TemporaryValueSetter<AuxDataVHLR*> const current(getVHLRRunState().m_currentView, &view);
  GRepCollectorVHLR(&registry, copy, /*holders=*/nullptr, /*viewTrf=*/nullptr, /*owner=*/nullptr, &instance,
                    instance.hasFlag(GInstanceVHLR::RETOUCHED), instance.m_pick, &objects.m_lines, &objects.m_faces,
                    /*nested=*/nullptr, /*ids=*/nullptr, &view, GRepCollectorVHLR::MODE_REBUILD, /*pending=*/nullptr,
                    /*progress=*/nullptr);
  // The view is shared with other instances, so its own direction goes back. The current view is
  // put back by the setter when the scope ends.
  view.restore(dir, origin);
}

void emitRetouchedPart(LineVHLR const& line, GInstanceVHLR& instance, AuxDataVHLR const& view) {
  // The node of a silhouette already stands in the output.
  bool const hasOwnNode = line.hasFlag(LineVHLR::ENGINE_MADE);
  // Owns a newly made piece until addOutputNode() takes it over. It stays empty for a line that
  // has its own node, which must not be added a second time.
  Owner<GNode> piece;
  if (!hasOwnNode) piece = line.makePieceNode(line.m_start, line.m_end);
  GNode* const node = hasOwnNode ? line.getGNode() : piece.get();
  if (!node) {
    A_WARN(8, "Could not open retouched part.");
    return;
  }
  if (line.hasFlag(LineVHLR::IN_SILHOUETTE_STYLE)) node->setGStyleId(view.getLocalSilhouetteManager().m_styleId);
  if (piece) addOutputNode(instance, piece.release());
}

// Takes the line over. It either moves into one of the maps or is destroyed on return, after its
// node has been dealt with. The order of the tests matters: a retouched part is emitted as such
// even if it is also kept hidden or engine-made.
void sortResultLine(Owner<LineVHLR> line, int numCopyLines, GInstanceVHLR& instance, AuxDataVHLR const& view,
                    PieceMap& visible, PieceMap& hidden) {
  int const index = line->m_index;
  if (line->hasFlag(LineVHLR::RETOUCH_SEGMENT | LineVHLR::IN_SILHOUETTE_STYLE)) {
    emitRetouchedPart(*line, instance, view);
  } else if (line->hasFlag(LineVHLR::KEPT_HIDDEN)) {
    // An engine-made line has no counterpart in the copy to be grouped under, so its hidden part
    // is emitted directly from the line itself.
    if (line->hasFlag(LineVHLR::ENGINE_MADE))
      emitLinePartNode(view, *line, instance, line->m_start, line->m_end);
    else
      hidden[index].append(std::move(line));
  } else if (line->hasFlag(LineVHLR::ENGINE_MADE)) {
    // Its node already stands in the output.
    if (index < numCopyLines) A_WARN(8, "Impossible to show visible parts of a line.");
  } else if (index < 0 || index >= numCopyLines) {
    A_WARN(5, "Impossible to show visible parts of a line.");
  } else {
    visible[index].append(std::move(line));
  }
}

void applyLines(OwnerArr<LineVHLR>& copyLines, GInstanceVHLR& instance, AuxDataVHLR& view, OwnerArr<LineVHLR>& lines) {
  PieceMap visible, hidden;
  // Moves each line out of its slot. The array then holds only empty slots and is cleared.
  for (int i = lines.size() - 1; i >= 0; --i)
    sortResultLine(std::move(lines.slot(i)), copyLines.size(), instance, view, visible, hidden);
  lines.clear();

  // Hidden parts come before visible ones: they are cut from the copy's line, which the next loop
  // may split and then takes out of the array.
  for (auto const& [index, pieces] : hidden) {
    if (index < 0 || index >= copyLines.size())
      A_WARN(8, "Impossible to show invisible parts of a line.");
    else
      showInvisibleParts(view, *copyLines[index], instance, pieces);
  }
  for (auto const& [index, pieces] : visible) {
    LineVHLR* const copyLine = copyLines[index];
    // On a mismatch the line stays in the array, so the last loop hides it unless one of the
    // exempting flags is set.
    if (copyLine->getTypeCode() != pieces[0]->getTypeCode()) {
      A_WARN(8, "A line has invalid visible parts.");
      continue;
    }
    showVisibleParts(*copyLine, pieces, pieces[0]->hasFlag(LineVHLR::OUTLINE), view.isPerspective());
    // An empty slot marks the line as settled, which keeps the last loop from hiding it again.
    copyLines.set(index, nullptr);
  }
  // Lines that are still here had no usable visible piece, so they are hidden. Those with one of
  // the three flags keep the state they have.
  for (int i = copyLines.size() - 1; i >= 0; --i) {
    LineVHLR* const rest = copyLines[i];
    if (rest && !rest->hasFlag(LineVHLR::EXCLUDED | LineVHLR::RETOUCH_SEGMENT | LineVHLR::KEPT_HIDDEN))
      rest->setVisible(false);
  }
}

// A filling that was cut line by line stands on a copy. One that can't be, as a solid one, stays on the regions that are seen.
bool losesHatching(FaceVHLR const& face) {
  if (face.hasFlag(FaceVHLR::DONE | FaceVHLR::NO_FILLING)) return true;
  FaceVHLR const* const base = face.getBaseFace();
  // A cut face may carry the mark itself or have it on the face from which it was cut, so both are
  // asked.
  bool const isCrossed = face.hasFlag(FaceVHLR::FILL_CROSSED) || (base && base->hasFlag(FaceVHLR::FILL_CROSSED));
  return isCrossed && !face.hasFlag(FaceVHLR::FILL_VISIBLE);
}

// The target may be the face itself.
void applyFilling(FaceVHLR const& face, FaceVHLR& target) {
  if (losesHatching(face))
    target.clearHatching();
  else if (face.hasFlag(FaceVHLR::FILL_VISIBLE))
    target.takeFillingFrom(face);
}

void applyToCopyFace(FaceVHLR const& face, FaceVHLR& copyFace) {
  applyFilling(face, copyFace);
  // A text or tag that is done is hidden as a whole, since it has no edges or regions of its own
  // that could be hidden instead.
  if (!face.isAnnotation() || !face.hasFlag(FaceVHLR::DONE)) return;
  GNode* const node = copyFace.getGNode();
  A_REQUIRE(node);
  node->setVisibleType(VT_HIDDEN);
}

void applyFaces(OwnerArr<FaceVHLR>& copyFaces, OwnerArr<FaceVHLR>& faces) {
  for (int i = faces.size() - 1; i >= 0; --i) {
    FaceVHLR& face = *faces[i];
    int const index = face.m_index;
    if (face.hasFlag(FaceVHLR::ENGINE_MADE)) {
      if (index < copyFaces.size()) A_WARN(8, "A face has invalid id.");
      applyFilling(face, face);
    } else if (index < 0 || index >= copyFaces.size()) {
      A_WARN(5, "A face has invalid id.");
    } else {
      // Releasing empties the slot, so the sweep below passes over this face. A second result with
      // the same index finds nothing here and only gives a warning.
      Owner<FaceVHLR> const copyFace(copyFaces.release(index));
      if (copyFace && copyFace->getTypeCode() == face.getTypeCode())
        applyToCopyFace(face, *copyFace);
      else
        A_WARN(8, "The types of old a new faces are different.");
    }
  }
  // Copy faces that no result claimed lose their hatching.
  for (int i = copyFaces.size() - 1; i >= 0; --i)
    if (copyFaces[i]) copyFaces[i]->clearHatching();
  faces.clear();  // only now: faces ask those from which they were cut
}

}

void applyHiddenLineResults(ViewRegistryVHLR& registry, GRep* copy, GRep const*, GInstanceVHLR& instance,
                            AuxDataVHLR& view, OwnerArr<LineVHLR>& lines, OwnerArr<FaceVHLR>& faces) {
  CopyObjects objects;
  // Collecting must come first, because splitting lines changes the copy from which the indices
  // are counted.
  collectCopy(registry, copy, instance, view, objects);
  applyLines(objects.m_lines, instance, view, lines);
  applyFaces(objects.m_faces, faces);
}

// Parameters run from 0 to 1 along the line, so one piece from 0 to 1 is all of it.
static bool isWholeLine(OwnerArr<LineVHLR> const& pieces) {
  return pieces.size() == 1 && std::abs(pieces[0]->m_start) <= DOUBLE_EPS &&
         std::abs(pieces[0]->m_end - 1) <= DOUBLE_EPS;
}

// In parameters of the line, what is 1e-7 long in the model.
static double getParamTolerance(LineVHLR const& line) {
  constexpr double LENGTH_TOL = 1e-7;
  // The inner bound avoids a division by zero, the outer one keeps the tolerance from falling
  // below 1e-7. A length of 0.5 gives 2e-7, a length of 10 gives 1e-7 rather than 1e-8, and a
  // length of 0 gives 1, so that no piece within 0 to 1 counts.
  return std::max(LENGTH_TOL, LENGTH_TOL / std::max(LENGTH_TOL, getPolylineLength(line)));
}

// The stretches that the pieces cover, in rising order.
static Arr<Interval> joinPieces(OwnerArr<LineVHLR> const& pieces, double eps) {
  Arr<Interval> ranges;
  // Pieces no longer than the tolerance are dropped before merging. Then [0, 0.3] and [0.3, 0.5]
  // become the one stretch [0, 0.5], with no cut at 0.3.
  for (int i = 0; i < pieces.size(); ++i)
    if (pieces[i]->m_end - pieces[i]->m_start > eps) ranges.append(Interval(pieces[i]->m_start, pieces[i]->m_end));
  mergeIvls(&ranges, eps);
  return ranges;
}

void showVisibleParts(LineVHLR& copyLine, OwnerArr<LineVHLR> const& pieces, bool isOutline, bool perspective) {
  if (copyLine.hasFlag(LineVHLR::EXCLUDED)) return;
  // A line that the copy already hides stays hidden, with the one exception of a mesh edge that
  // serves as an outline.
  if (!copyLine.isVisible() && !(isOutline && copyLine.getTypeCode() == LineVHLR::TYPE_FACET_EDGE)) return;
  if (isWholeLine(pieces)) {
    copyLine.setVisible(true);
    return;
  }
  double const eps = getParamTolerance(copyLine);
  Arr<Interval> const ranges = joinPieces(pieces, eps);
  if (ranges.empty()) {
    copyLine.setVisible(false);
    return;
  }
  // Stretches [0, 0.3] and [0.6, 1] give the cuts 0, 0.3, 0.6 and 1. The ends of the line are no
  // cuts, so 0.3 and 0.6 remain and make three parts. Their middles are 0.15, 0.45 and 0.8, and
  // only the second part is hidden.
  Arr<double> cuts;
  for (Interval const& range : ranges) {
    cuts.append(range.m_lo);
    cuts.append(range.m_hi);
  }
  if (cuts.front() <= eps) cuts.remove(0);
  if (cuts.back() >= 1 - eps) cuts.remove(cuts.size() - 1);
  // Both ends were dropped and nothing lies between them, so one stretch covers the line.
  if (cuts.empty()) {
    copyLine.setVisible(true);
    return;
  }
  OwnerArr<LineVHLR> parts;
  Arr<double> starts;
  splitAtParams(copyLine, cuts, parts, perspective, /*computeBoxes=*/false, &starts);
  // The closing 1 gives the last part an end, so that part i runs from starts[i] to starts[i + 1].
  starts.append(1);
  // Cuts may have failed: what lies in the middle of a part decides for all of it.
  for (int i = 0; i < parts.size(); ++i) {
    double const middle = (starts[i] + starts[i + 1]) / 2;
    parts[i]->setVisible(std::any_of(ranges.begin(), ranges.end(), [&](Interval const& range) {
      return range.m_lo <= middle && middle <= range.m_hi;
    }));
  }
}

void showInvisibleParts(AuxDataVHLR& view, LineVHLR& copyLine, GInstanceVHLR& instance,
                        OwnerArr<LineVHLR> const& pieces) {
  // Uses exactly 0 and 1 instead of the piece's ends, which may be off by a rounding error.
  if (isWholeLine(pieces)) {
    emitLinePartNode(view, copyLine, instance, 0, 1);
    return;
  }
  for (Interval const& range : joinPieces(pieces, getParamTolerance(copyLine)))
    emitLinePartNode(view, copyLine, instance, range.m_lo, range.m_hi);
}
