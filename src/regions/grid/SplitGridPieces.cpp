// Cuts the pieces of grid lines where others end on them.

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/GridDescription.h"

static char const A_SOURCE[] = "RectangularGrid";

static GridRegionLabels const* findCycle(GridDescription const& description, int regionId) {
  for (GridRegionLabels const& cycle : description.m_regionLabels)
    if (cycle.m_id == regionId) return &cycle;
  return nullptr;
}

// Ids of -1 are passed over, or two pieces on the rim would seem to share a region.
static int findCommonRegionId(GridPiece const& a, GridPiece const& b) {
  for (int const id : a.m_regionIds)
    if (id != -1 && (id == b.m_regionIds[0] || id == b.m_regionIds[1])) return id;
  return -1;
}

// The region whose boundary turns from the piece into the stem, or the other way.
static GridRegionLabels const* findTurningRegion(GridDescription const& description, GridPiece const& piece,
                                                 GridPiece const& stem) {
  // A piece not yet cut can lie along more regions than the two ids it holds. If it shares none
  // with the stem, the stem's own regions are searched for one whose boundary runs along the
  // piece's line.
  int const common = findCommonRegionId(piece, stem);
  GridRegionLabels const* const cycle = common == -1 ? nullptr : findCycle(description, common);
  if (cycle) return cycle;
  for (int const id : stem.m_regionIds) {
    if (id == -1) continue;
    GridRegionLabels const* const candidate = findCycle(description, id);
    if (!candidate) return A_FAIL(nullptr, 8, "invalid region id");
    if (candidate->m_labels.find(piece.m_line) >= 0) return candidate;
  }
  return nullptr;
}

// The line on which that boundary leaves the piece's line at the other end; -1 for none.
static int findOtherBracketingLine(Arr<int> const& labels, int line, int stemLine) {
  int const count = labels.size();
  for (int i = 0; i < count; ++i) {
    if (labels[i] != line) continue;
    int const prev = labels[(i + count - 1) % count], next = labels[(i + 1) % count];
    if (prev == stemLine) return next;
    if (next == stemLine) return prev;
  }
  return A_FAIL(-1, 8, "findStartAndEndForSplitSeg: could not find other bracketing grid line");
}

static int getOtherRegionId(GridPiece const& piece, int regionId) {
  return piece.m_regionIds[piece.m_regionIds[0] == regionId ? 1 : 0];
}

// The piece keeps the part along the region that turns into the stem, a new piece gets the rest.
static Err splitPieceAtJunction(GridDescription* description, int pieceIndex, int stemIndex, int* newIndex) {
  GridPiece& piece = description->m_pieces[pieceIndex];
  GridPiece const& stem = description->m_pieces[stemIndex];
  // Only a stem that runs across the piece can cut it.
  if (isVerticalLine(piece.m_line) == isVerticalLine(stem.m_line)) return ERR_FAILURE;
  GridRegionLabels const* const region = findTurningRegion(*description, piece, stem);
  if (!region) return ERR_FAILURE;
  int const otherLine = findOtherBracketingLine(region->m_labels, piece.m_line, stem.m_line);
  if (otherLine == -1) return ERR_FAILURE;

  // The copy is taken before the piece is shortened, so that it still has the far end.
  GridPiece rest = piece;
  rest.m_id = ++description->m_maxPieceId;
  // Past the stem the turning region is replaced by the one on the stem's other side. A piece
  // between regions 1 and 2 with a stem between 1 and 3 stays with 1 and 2, and the rest gets 2
  // and 3.
  rest.m_regionIds[0] = getOtherRegionId(piece, region->m_id);
  rest.m_regionIds[1] = getOtherRegionId(stem, region->m_id);
  // The other bracketing line tells which end the region covers. For a piece 0-5 and a stem on 2,
  // an other line of 0 leaves the piece 0-2 and the rest 2-5; with 5 it is the reverse.
  if (otherLine < stem.m_line)
    piece.m_end = rest.m_start = stem.m_line;
  else
    piece.m_start = rest.m_end = stem.m_line;
  *newIndex = description->m_pieces.size();
  // This follows the last use of `piece` and `stem`, which refer into the array and need not
  // survive its growth.
  description->m_pieces.append(rest);
  return ERR_SUCCESS;
}

// Looks strictly between the ends, where a stem still calls for a cut, and from the lowest line
// up. The caller relies on that order.
static int findFirstStem(LinePieceIndex const& index, GridPiece const& piece) {
  for (int line = piece.m_start + 1; line < piece.m_end; ++line) {
    int const stem = index.findPieceEndingOn(line, piece.m_line);
    if (stem >= 0) return stem;
  }
  return -1;
}

// Leaves the position at the last of the pieces that it makes.
static Err splitPieceAtCrossings(GridDescription* description, LinePieceIndex const& index, Arr<int>* list,
                                 int* position) {
  for (;; ++*position) {
    int const pieceIndex = (*list)[*position];
    // A copy, because the split below changes this piece and appends to the array.
    GridPiece const piece = description->m_pieces[pieceIndex];
    bool const isVertical = isVerticalLine(piece.m_line);
    if (!description->hasLine(piece.m_start) || !description->hasLine(piece.m_end) ||
        isVerticalLine(piece.m_start) == isVertical || isVerticalLine(piece.m_end) == isVertical)
      return A_FAIL(ERR_FAILURE, 8, "Attempt to split invalid grid segment");
    int const stem = findFirstStem(index, piece);
    if (stem < 0) return ERR_SUCCESS;
    int newIndex;
    if (Err const err = splitPieceAtJunction(description, pieceIndex, stem, &newIndex)) return err;
    Arr<GridPiece> const& pieces = description->m_pieces;
    // The new piece can be the lower or the upper part, depending on the turning region. The list
    // must stay in order along the line, so it goes after or before the old one. The lower part
    // has no further stems, and the step to the next position reaches the upper part. A piece 0-5
    // with stems on 2 and 4 thus becomes 0-2, 2-4 and 4-5.
    bool const isAfter = pieces[newIndex].m_start > pieces[pieceIndex].m_start;
    list->insert(*position + (isAfter ? 1 : 0), newIndex);
  }
}

Err splitPiecesAtTJunctions(GridDescription* description) {
  // One index serves both passes. The lists that get the new pieces are its own, so later searches
  // for stems take them into account.
  LinePieceIndex index(*description);
  auto const splitOnLines = [&](int firstLine, int count) {
    for (int line = firstLine; line < firstLine + count; ++line) {
      Arr<int>& list = index.onLine(line);
      // The size is read anew each time, as the list grows. The position comes back at the last
      // part made, so finished parts aren't visited again.
      for (int position = 0; position < list.size(); ++position)
        if (Err const err = splitPieceAtCrossings(description, index, &list, &position)) return err;
    }
    return ERR_SUCCESS;
  };
  // The vertical lines come first; the horizontal ones then find their stems among vertical pieces
  // that are already cut.
  if (Err const err = splitOnLines(FIRST_VERTICAL_LINE, description->m_xCoords.size())) return err;
  return splitOnLines(0, description->m_yCoords.size());
}
