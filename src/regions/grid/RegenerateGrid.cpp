// Brings a rectangular grid in order after its segments and regions were edited.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/GridDescription.h"
#include "regions/grid/RectangularGrid.h"

static char const A_SOURCE[] = "RectangularGrid";

// The sides of a region that lost its extent may stay where they part those of others.
static bool hasStraySegments(Arr<GridSegment> const& segments) {
  // An id of -1 means no region on that side. Segments on the rim have it once, so only a segment
  // with two of them is stray.
  return std::any_of(segments.begin(), segments.end(), [](GridSegment const& segment) {
    return segment.getRegionId(0) == -1 && segment.getRegionId(1) == -1;
  });
}

// The first pass can itself leave segments without a region, because region ids are given out
// anew. A second pass then joins the pieces that those segments parted. There is no third pass:
// what remains is judged by isValid().
Err RectangularGrid::regen() {
  if (Err const err = rebuild()) return err;
  return hasStraySegments(m_segments) ? rebuild() : ERR_SUCCESS;
}

// Reads the grid into a description and writes it back over the same grid. A failure in the second
// half leaves the grid partly filled, so callers that need the old state must keep a copy.
Err RectangularGrid::rebuild() {
  invalidateBlockGrid();
  GridDescription description;
  if (Err const err = buildGeometricDescription(&description, *this)) return err;
  // This has to look at the old segments, before produceTopologicalDescription() clears them.
  if (hasStraySegments(m_segments)) joinPieces(&description);  // what they parted
  if (Err const err = produceTopologicalDescription(description, this)) return err;
  return isValid() ? ERR_SUCCESS : ERR_FAILURE;
}

// Appends the pieces of a line between two that cross it, in that direction.
static Err findCoveringSegments(LinePieceIndex const& index, int fromLine, int line, int toLine, Arr<int>* out) {
  GridDescription const& description = index.getDescription();
  // The pieces are looked up from the lower line to the higher one; the direction asked for is
  // restored at the end.
  int const lo = std::min(fromLine, toLine), hi = std::max(fromLine, toLine);
  // The two outer lines must run the same way and the middle one across them, otherwise there is
  // no stretch to cover.
  if (!description.hasLine(lo) || !description.hasLine(line) || !description.hasLine(hi) ||
      isVerticalLine(lo) != isVerticalLine(hi) || isVerticalLine(lo) == isVerticalLine(line))
    return ERR_BAD_ARGUMENTS;
  // A stretch of no length is covered by no pieces, which isn't an error.
  if (lo == hi) return ERR_SUCCESS;
  Arr<int> const& list = index.onLine(line);
  Arr<GridPiece> const& pieces = description.m_pieces;
  auto const first = std::find_if(list.begin(), list.end(), [&](int i) { return pieces[i].m_start == lo; });
  auto const last = std::find_if(list.begin(), list.end(), [&](int i) { return pieces[i].m_end == hi; });
  // Both ends must fall on ends of pieces. A line that still has to be cut at one of them ends up
  // here.
  if (first == list.end() || last == list.end())
    return A_FAIL(ERR_FAILURE, 8, "findCoveringSegments: failed to find covering segments");
  int const before = out->size();
  for (auto i = first; i <= last; ++i) out->append(*i);
  if (fromLine > toLine) std::reverse(out->begin() + before, out->end());
  return ERR_SUCCESS;
}

// Between two pieces of one side stands the piece that ends there from outside.
static Err insertJunctionStems(LinePieceIndex const& index, Arr<int>* boundary) {
  Arr<GridPiece> const& pieces = index.getDescription().m_pieces;
  for (int i = 0; i < boundary->size(); ++i) {
    // The first piece is compared with the last one, since the boundary is closed and a junction
    // may lie at the seam.
    GridPiece const& previous = pieces[i > 0 ? (*boundary)[i - 1] : boundary->back()];
    GridPiece const& current = pieces[(*boundary)[i]];
    // A change of orientation is a corner, where no stem is needed.
    if (previous.m_orientation != current.m_orientation) continue;
    // When the walk runs towards lower lines the two pieces meet at the start of the previous one,
    // otherwise at its end.
    int const junction = previous.m_start == current.m_end ? previous.m_start : previous.m_end;
    int const stem = index.findPieceEndingOn(junction, previous.m_line);
    if (stem < 0) return ERR_FAILURE;
    // The index skips the stem as well as the current piece. In a, b the stem s gives a, s, b, and
    // the next comparison is between b and its successor.
    boundary->insert(i++, stem);
  }
  return ERR_SUCCESS;
}

// Fills the grid in two passes: first all segments and regions without links, then the boundary of
// each region. Segments are appended in the order of the pieces and regions in that of the labels,
// so an index into one list serves for the other.
Err produceTopologicalDescription(GridDescription const& description, RectangularGrid* grid) {
  if (!grid) return ERR_BAD_ARGUMENTS;
  grid->clear();
  Arr<GridPiece> const& pieces = description.m_pieces;
  for (GridPiece const& piece : pieces) {
    // Horizontal lines are numbered from 0 and vertical ones from FIRST_VERTICAL_LINE, hence the
    // subtraction.
    double const coordinate = isVerticalLine(piece.m_line) ? description.m_xCoords[piece.m_line - FIRST_VERTICAL_LINE]
                                                           : description.m_yCoords[piece.m_line];
    grid->m_segments.append(GridSegment(piece.m_id, piece.m_orientation, coordinate, -1, -1));
  }
  for (GridRegionLabels const& cycle : description.m_regionLabels) grid->m_regions.append(RectGridRegion(cycle.m_id));

  LinePieceIndex const index(description);
  for (int r = 0; r < description.m_regionLabels.size(); ++r) {
    Arr<int> const& labels = description.m_regionLabels[r].m_labels;
    int const numLabels = labels.size();
    Arr<int> boundary;
    // Each label is a line that the region runs along, from the line before it to the line after
    // it, wrapping at both ends of the list.
    for (int i = 0; i < numLabels; ++i) {
      Err const err = findCoveringSegments(index, labels[(i + numLabels - 1) % numLabels], labels[i],
                                           labels[(i + 1) % numLabels], &boundary);
      if (err) return A_FAIL(err, 8, "produceTopologicalDescription: failed to find covering segments");
    }
    if (Err const err = insertJunctionStems(index, &boundary)) return err;

    RectGridRegion& region = grid->m_regions[r];
    int const count = boundary.size();
    for (int i = 0; i < count; ++i) {
      GridSegment& segment = grid->m_segments[boundary[i]];
      region.m_segmentIds.append(segment.getId());
      // A stem stands between two pieces of the same line. It is listed in the boundary but merely
      // touches the region, so it doesn't get the region's id.
      bool const isStem = pieces[boundary[(i + count - 1) % count]].m_line == pieces[boundary[(i + 1) % count]].m_line;
      if (isStem) continue;
      // The sides fill up in the order in which regions come, so side 0 says nothing about left or
      // right. A third region on one segment is an error.
      int const side = segment.getRegionId(0) == -1 ? 0 : 1;
      if (segment.getRegionId(side) != -1) return ERR_FAILURE;
      segment.setRegionId(side, region.getId());
    }
  }
  return ERR_SUCCESS;
}
