/*
 * Turns a grid's segments and regions into numbered lines, pieces with a start and an end, and a
 * cycle of line numbers for each region. buildGeometricDescription() runs the steps in a fixed
 * order and passes along a map from segment id to piece index. Segments don't store how far they
 * reach, so that is taken from their neighbours in the boundaries. joinPieces() needs the pieces
 * sorted by line and start, and asks a LinePieceIndex what ends where.
 */
#include "regions/grid/GridDescription.h"

#include <algorithm>
#include <tuple>

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/GridCoordinates.h"
#include "regions/grid/RectangularGrid.h"

static char const A_SOURCE[] = "RectangularGrid";

// Keeps a reference: the description must outlive the index, and its pieces must stay as they are.
LinePieceIndex::LinePieceIndex(GridDescription const& description) : m_description(description) {
  m_vertical.resize(description.m_xCoords.size());
  m_horizontal.resize(description.m_yCoords.size());
  Arr<GridPiece> const& pieces = description.m_pieces;
  for (int i = 0; i < pieces.size(); ++i) onLine(pieces[i].m_line).append(i);
  for (Arr<Arr<int>>* const lists : {&m_vertical, &m_horizontal})
    for (Arr<int>& list : *lists)
      std::stable_sort(list.begin(), list.end(), [&](int a, int b) { return pieces[a].m_start < pieces[b].m_start; });
}

int LinePieceIndex::findPieceEndingOn(int line, int otherLine) const {
  for (int const i : onLine(line)) {
    GridPiece const& piece = m_description.m_pieces[i];
    // Starts ascend and a piece ends above its start, so nothing further on can touch the other
    // line.
    if (piece.m_start > otherLine) break;
    if (piece.m_start == otherLine || piece.m_end == otherLine) return i;
  }
  return -1;
}

using PieceOfSegment = crs::Map<int, int>;

static Err describeSegments(RectangularGrid const& grid, GridDescription* description, PieceOfSegment* pieceOfSegment) {
  for (GridSegment const& segment : grid.getSegments()) {
    bool const isHorizontal = segment.getAxis() == 1;
    // Merging may have dropped this very coordinate, so the nearest one kept is taken; only an
    // empty list gives -1.
    int const i =
        findClosestCoordinate(segment.getCoordinate(), isHorizontal ? description->m_yCoords : description->m_xCoords);
    if (i < 0) return ERR_FAILURE;
    (*pieceOfSegment)[segment.getId()] = description->m_pieces.size();
    GridPiece& piece = description->m_pieces.extend();
    piece.m_id = segment.getId();
    piece.m_orientation = segment.getOrientation();
    for (int const side : {0, 1}) piece.m_regionIds[side] = segment.getRegionId(side);
    piece.m_line = isHorizontal ? i : FIRST_VERTICAL_LINE + i;
    description->m_maxPieceId = std::max(description->m_maxPieceId, piece.m_id);
  }
  return ERR_SUCCESS;
}

// Pieces of one line with nothing between them but connectors without length become one entry.
static void collapseCollinear(Arr<int>* labels) {
  for (int i = 0; i < labels->size() && labels->size() >= 4; ++i) {
    int const count = labels->size();
    int last = i;
    for (int step = 1; step <= count / 2 - 1; ++step) {
      int const k = (i + 2 * step) % count;
      if ((*labels)[k] != (*labels)[i]) break;
      last = k;
    }
    if (last > i) {
      labels->removeRange(i, last - i);
    } else if (last < i) {
      // The run passes the end of the list: of 10001, 1, 10000, 0, 10001, 2 the last two go and
      // the 10001 in front stays.
      labels->removeRange(i, count - i);
      labels->removeRange(0, last);
    }
  }
}

// Starts with the last label as the previous one, so the closing corner is checked too. An empty
// cycle passes and counts as degenerate, since its bounds all stay -1.
static Err checkCycle(GridRegionLabels* region) {
  int lowest[2] = {-1, -1}, highest[2] = {-1, -1};
  int previous = region->m_labels.empty() ? -1 : region->m_labels.back();
  for (int const label : region->m_labels) {
    int const kind = isVerticalLine(label);
    if (isVerticalLine(previous) == isVerticalLine(label))
      return A_FAIL(ERR_FAILURE, 8, "Error constucting geometric description of grid region.");
    lowest[kind] = lowest[kind] == -1 ? label : std::min(lowest[kind], label);
    highest[kind] = std::max(highest[kind], label);
    previous = label;
  }
  region->m_isDegenerate = lowest[0] == highest[0] || lowest[1] == highest[1];
  return ERR_SUCCESS;
}

static Err describeRegions(RectangularGrid const& grid, PieceOfSegment const& pieceOfSegment,
                           GridDescription* description) {
  Arr<GridRegionLabels>& cycles = description->m_regionLabels;
  for (RectGridRegion const& region : grid.getRegions()) {
    GridRegionLabels& cycle = cycles.extend();
    cycle.m_id = region.getId();
    for (int const id : region.getSegmentIds()) {
      auto const piece = pieceOfSegment.find(id);
      // Unknown ids end in an error here, which lets findExtents() look them up without a test.
      if (piece == pieceOfSegment.end()) return A_FAIL(ERR_FAILURE, 8, "segment id's missing from map");
      cycle.m_labels.append(description->m_pieces[piece->second].m_line);
    }
  }
  for (GridRegionLabels& cycle : cycles) collapseCollinear(&cycle.m_labels);
  for (GridRegionLabels& cycle : cycles)
    if (Err const err = checkCycle(&cycle)) return err;
  auto const end = std::remove_if(cycles.begin(), cycles.end(), [](auto const& cycle) { return cycle.m_isDegenerate; });
  cycles.resize(static_cast<int>(end - cycles.begin()));
  return ERR_SUCCESS;
}

// Each piece reaches as far as its neighbours in any boundary. Those without length are dropped.
static void findExtents(RectangularGrid const& grid, PieceOfSegment const& pieceOfSegment,
                        GridDescription* description) {
  Arr<GridPiece>& pieces = description->m_pieces;
  for (RectGridRegion const& region : grid.getRegions()) {
    Arr<int> const ids = region.getSegmentIds();
    int const count = ids.size();
    for (int i = 0; i < count; ++i) {
      GridPiece& piece = pieces[pieceOfSegment.find(ids[i])->second];
      for (int const neighbour : {(i + count - 1) % count, (i + 1) % count}) {
        int const line = pieces[pieceOfSegment.find(ids[neighbour])->second].m_line;
        piece.m_start = piece.m_start == -1 ? line : std::min(piece.m_start, line);
        piece.m_end = std::max(piece.m_end, line);
      }
    }
  }
  // A piece that occurs in no boundary still has -1 at both ends and goes as well. Afterwards the
  // indices in the map no longer fit.
  auto const end =
      std::remove_if(pieces.begin(), pieces.end(), [](GridPiece const& piece) { return piece.m_start == piece.m_end; });
  pieces.resize(static_cast<int>(end - pieces.begin()));
}

// Of pieces that lie on each other one is left, with the smallest id.
static void sortAndMergePieces(Arr<GridPiece>* pieces) {
  auto const place = [](GridPiece const& piece) { return std::tuple(piece.m_line, piece.m_start, piece.m_end); };
  std::sort(pieces->begin(), pieces->end(), [&](GridPiece const& a, GridPiece const& b) {
    return std::tuple(place(a), a.m_id) < std::tuple(place(b), b.m_id);
  });
  auto const end = std::unique(pieces->begin(), pieces->end(),
                               [&](GridPiece const& a, GridPiece const& b) { return place(a) == place(b); });
  pieces->resize(static_cast<int>(end - pieces->begin()));
}

Err buildGeometricDescription(GridDescription* description, RectangularGrid const& grid) {
  if (grid.getRegions().empty() || grid.getSegments().empty()) return ERR_BAD_ARGUMENTS;
  grid.getDistinctCoordinates(DOUBLE_EPS, &description->m_xCoords, &description->m_yCoords);
  // One more horizontal line would get the number 10000 and pass for a vertical one.
  if (description->m_yCoords.size() > FIRST_VERTICAL_LINE) return ERR_FAILURE;
  PieceOfSegment pieceOfSegment;
  if (Err const err = describeSegments(grid, description, &pieceOfSegment)) return err;
  if (Err const err = describeRegions(grid, pieceOfSegment, description)) return err;
  findExtents(grid, pieceOfSegment, description);
  // Splitting can make a piece that equals an existing one, as when 0 to 2 is cut at 1 beside a
  // piece 0 to 1. Merging therefore comes after it.
  if (Err const err = splitPiecesAtTJunctions(description)) return err;
  sortAndMergePieces(&description->m_pieces);
  return ERR_SUCCESS;
}

void joinPieces(GridDescription* description) {
  LinePieceIndex const index(*description);
  Arr<GridPiece> joined;
  for (GridPiece const& piece : description->m_pieces) {
    bool const continuesLast = !joined.empty() && joined.back().m_line == piece.m_line &&
                               joined.back().m_end == piece.m_start &&
                               index.findPieceEndingOn(piece.m_start, piece.m_line) < 0;
    if (continuesLast) {
      joined.back().m_id = std::min(joined.back().m_id, piece.m_id);
      joined.back().m_end = piece.m_end;
    } else {
      joined.append(piece);
    }
  }
  // The index refers to the old pieces, so they are replaced only after the last query.
  description->m_pieces = std::move(joined);
}
