// Which parts of a face are visible: its fragments run through the faces in front of them, and what is left is painted.
#include <algorithm>
#include <utility>

#include "VHLR/bsp/FragmentCover.h"
#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "VHLR/bsp/PageBox.h"
#include "VHLR/bsp/PlanarClipping.h"
#include "VHLR/printing/GOutputVhlr.h"

namespace {

struct WaitingFragment {
  Owner<GPolygonVhlr> m_fragment;
  int m_start = 0;                                      // the first face that it is still to be tried against
  bool m_isBehindFirst = false;                         // that one's plane has cut it off
  int m_numTransparent = 0;                             // how many of the transparent faces it lies under
  GBspTreeObjVhlr const* m_transparentCover = nullptr;  // one more, or null
};

// Images and what can't be told from the paper are left out.
void outputFragment(GOutputVhlr& output, Owner<GPolygonVhlr> fragment) {
  GPolymeshAttrVhlr const& attr = *fragment->getAttr();
  if (attr.m_flags & GPolymeshAttrVhlr::PF_IMAGE) return;
  bool const looksLikePaper = ((fragment->m_color ^ output.getBkColor()) & COLOR_MASK) == 0;
  if (looksLikePaper && attr.m_elementAttr->getElementId() == -1 &&
      !(attr.m_flags & GPolymeshAttrVhlr::PF_KEEP_BACKGROUND))
    return;
  output.addPolygon(fragment.release());
}

// Notes that something of the face is visible. False when nobody wants to see it.
bool noteVisible(GPolymeshAttrVhlr& attr) {
  attr.m_flags |= GPolymeshAttrVhlr::PF_HAS_OUTPUT;
  return !(attr.m_flags & GPolymeshAttrVhlr::PF_PROBE);
}

bool hasTransparentFaces(OccluderList const& occluders) {
  for (int i = 0; i < occluders.size(); ++i)
    if (getTransparency(getOccluder(occluders, i)->getAttr()->m_color) != 0) return true;
  return false;
}

// The fragments of one cell. Those that wait are kept in a stack, not in nested calls: there may be as many as faces.
class FragmentPainter {
 public:
  FragmentPainter(GOutputVhlr& output, OccluderList const& occluders, bool paintObjects)
      : m_output(output),
        m_occluders(occluders),
        m_paintsObjects(paintObjects),
        m_tintsByCentres(!paintObjects && hasTransparentFaces(occluders)) {}

  void paint(Owner<GPolygonVhlr> fragment) {
    WaitingFragment next{std::move(fragment)};
    while (true) {
      // The list is as it was when the fragment came, for all that came later is done.
      m_transparent.resize(next.m_numTransparent);
      if (next.m_transparentCover) m_transparent.append(next.m_transparentCover);
      if (!isUsedUp(next)) emit(std::move(next.m_fragment));
      if (m_waiting.empty()) return;
      next = std::move(m_waiting.back());
      m_waiting.remove(m_waiting.size() - 1);
    }
  }

 private:
  enum Relation { PASSED, COVERED, CROSSED };

  bool isUsedUp(WaitingFragment const& waiting) {
    GPolygonVhlr const& fragment = *waiting.m_fragment;
    PageBox const box(fragment, fragment.getAttr()->getViewportAttr().m_xyTolerance);
    for (int i = waiting.m_start; i < m_occluders.size(); ++i) {
      GBspTreeObjVhlr const& face = *getOccluder(m_occluders, i);
      if (!box.meets(face)) continue;
      switch (relate(fragment, face, waiting.m_isBehindFirst && i == waiting.m_start)) {
        case PASSED:
          break;
        case COVERED:
          if (getCoverablePart(fragment, face) && !isOpaqueFilm(fragment, face) &&
              hidePolygon(fragment, face, m_paintsObjects, &m_pieces)) {
            pushPieces(i + 1);
            return true;
          }
          break;
        case CROSSED:
          splitAtPlane(fragment, i);
          return true;
      }
    }
    return false;
  }

  // Leaves the distances of the corners from the face's plane when it crosses the fragment.
  Relation relate(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, bool isKnownBehind) {
    double const tolerance = fragment.getAttr()->getViewportAttr().m_depthTolerance;
    // Films beside the fragment don't divide it.
    if (isUnderFilm(fragment, face, m_paintsObjects) && (m_paintsObjects || clipToOutline(fragment, face)))
      return COVERED;
    int const occlusion = classifyPolygonDepth(fragment, face, fragment.getMinZ(), fragment.getMaxZ() + tolerance);
    if (occlusion == OCCLUSION_NONE) return PASSED;
    if (occlusion == OCCLUSION_IN_FRONT) return COVERED;
    int const faceSide = classifyAgainstPlane(face, fragment, nullptr, tolerance);
    if (faceSide != CLIP_CUT) return faceSide == CLIP_ALL ? COVERED : PASSED;
    if (isKnownBehind) return COVERED;
    int const side = classifyAgainstPlane(fragment, face, &m_distances, tolerance);
    if (side != CLIP_CUT) return side == CLIP_ALL ? PASSED : COVERED;
    FragmentCorners const* const part = getCoverablePart(fragment, face);
    if (!part) return PASSED;
    // The split takes no notice of less than PAGE_EPS, which the tolerance may be.
    double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
    for (double const(&p)[3] : part->m_points) {
      double const distance = p[2] - face.getDepthAt(p);
      lowest = std::min(lowest, distance);
      highest = std::max(highest, distance);
    }
    return lowest >= -PAGE_EPS ? PASSED : highest <= PAGE_EPS ? COVERED : CROSSED;
  }

  // One that lies on the face isn't hidden by it: rounding may have put it a trace behind.
  static bool isOpaqueFilm(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face) {
    return getTransparency(fragment.getAttr()->m_color) == 0 && isUnderFilm(face, fragment, /*paintObjects=*/false);
  }

  // The part that the face may hide, until the next call. Beside its outline it divides nothing either. Null: there is none.
  FragmentCorners const* getCoverablePart(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face) {
    return m_tintsByCentres ? &fragment.getCorners() : clipToOutline(fragment, face);
  }
  FragmentCorners const* clipToOutline(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face) {
    FragmentCorners const* part = &fragment.getCorners();
    for (int i = 0, n = face.getNumPoints(); i < n; ++i) {
      FragmentCorners inside, outside;
      int const result = part->splitAtLine(face.getPoint(i + 1 == n ? 0 : i + 1), face.getPoint(i), &inside, &outside);
      if (result == CLIP_NOTHING) return nullptr;
      if (result != CLIP_CUT) continue;
      m_part = std::move(inside);
      part = &m_part;
    }
    return part;
  }

  void splitAtPlane(GPolygonVhlr const& fragment, int face) {
    FragmentCorners front, back;
    fragment.getCorners().splitByDistances(m_distances, &front, &back);
    push(fragment.makePiece(std::move(front)), face + 1);
    push(fragment.makePiece(std::move(back)), face);
    m_waiting.back().m_isBehindFirst = true;
  }

  // The one that is pushed last goes on first.
  void push(Owner<GPolygonVhlr> fragment, int start) {
    WaitingFragment& waiting = m_waiting.extend();
    waiting.m_fragment = std::move(fragment);
    waiting.m_start = start;
    waiting.m_numTransparent = m_transparent.size();
  }
  void pushPieces(int start) {
    for (int i = m_pieces.size() - 1; i >= 0; --i) {
      push(std::move(m_pieces[i].m_fragment), start);
      m_waiting.back().m_transparentCover = m_pieces[i].m_transparentCover;
    }
    m_pieces.clear();
  }

  void emit(Owner<GPolygonVhlr> fragment) {
    GPolymeshAttrVhlr& attr = *fragment->getAttr();
    if (!noteVisible(attr)) return;
    if (m_paintsObjects) {
      if (getTransparency(attr.m_color) != 0) {
        fragment->m_color = blendColors(m_output.getBkColor(), fragment->m_color) & COLOR_MASK;
        if (!(attr.m_flags & GPolymeshAttrVhlr::PF_FILLED)) fragment->m_paintOrder = m_transparent.size();
      }
      if (!m_transparent.empty()) tintFragment(*fragment, m_transparent);
    } else if (!m_transparent.empty()) {
      Owner<GPolygonVhlr> before;
      blendTransparentCover(*fragment, m_transparent, &before);
      if (before) outputFragment(m_output, std::move(before));
    }
    outputFragment(m_output, std::move(fragment));
  }

  GOutputVhlr& m_output;
  OccluderList const& m_occluders;
  bool const m_paintsObjects;
  // On the background a transparent face tints a whole fragment, or none of it, as it lies to the centre. Where it runs
  // through others, larger fragments would take other colours.
  bool const m_tintsByCentres;
  Arr<WaitingFragment> m_waiting;
  TransparentList m_transparent;
  Arr<FragmentPiece> m_pieces;
  Arr<double> m_distances;
  FragmentCorners m_part;
};

}

void GBspTreeVhlr::paintFragment(Owner<GPolygonVhlr> fragment, OccluderList const& occluders, bool paintObjects) const {
  FragmentPainter(*m_output, occluders, paintObjects).paint(std::move(fragment));
}

void GBspTreeVhlr::paintPolygon(GBspTreeObjVhlr const& face) const {
  if (face.getFace()->hasDepths())
    paintPolygonNode(*GPolygonVhlr::make(face, FragmentCorners(face)), getRoot(), getRootCell());
  if (!(face.getAttr()->m_flags & (GPolymeshAttrVhlr::PF_PROBE | GPolymeshAttrVhlr::PF_UNION)))
    m_output->flushPolygons(ElementId(-1));
}

void GBspTreeVhlr::paintPolygonNode(GPolygonVhlr const& copy, GBspTreeNode const& node,
                                    GBspTreeCell const& cell) const {
  if (!node.isLeaf()) {
    int const sides = copy.getSplitSides(cell);
    if (sides & SPLIT_LOW) paintPolygonNode(copy, node.getChild(0), cell.getChild(0));
    if (sides & SPLIT_HIGH) paintPolygonNode(copy, node.getChild(1), cell.getChild(1));
    return;
  }
  FragmentCorners corners = copy.getCorners();
  if (!corners.clipToCell(cell)) return;
  Owner<GPolygonVhlr> fragment = GPolygonVhlr::make(copy, std::move(corners));
  if (!node.m_objects.empty())
    paintFragment(std::move(fragment), node.m_objects, /*paintObjects=*/true);
  else if (noteVisible(*fragment->getAttr()))
    outputFragment(*m_output, std::move(fragment));
}
