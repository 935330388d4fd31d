// What the sides of an outline leave of it when they move: all places that no side has passed.
#pragma once

#include <optional>

#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/OffsetPolygons.h"

class GapTagHelper;
class GeomGenerator;

// Each side passes a strip, from its edge to its offset curve. At an outer corner the strip reaches on to where the curve meets
// that of the neighbour. At an inner corner, or where they only meet far off, there is a choice: it may reach on to there or
// end before. So there are three widths of strips: a side has surely passed the narrow ones, and may have passed the wide ones.
// New loops run beside those in between.
class SweptStrips {
 public:
  // outline: in the parameters of the plane it runs counter-clockwise.
  // offsetCurves: one for each of its curves, untrimmed; that of an arc which has vanished is as small as a point.
  // All but the outline must outlive this.
  SweptStrips(CurveLoop const& outline, CurveLoop const& offsetCurves, Plane const& plane);

  // Whether the loops bound what is left. Those that run around none of it are taken out first.
  // mayLeaveLess: it is enough that there are any, and that they bound nothing else.
  // Where some sides move inwards and others outwards this isn't known, and any closed loop will do.
  bool leave(OwnerArr<CurveLoop>* loops, bool mayLeaveLess) const;

  // Loops around all that may be left. They have the tags of the offset curves, the lines across the strips get theirs from the
  // helper.
  Err makeLoops(GapTagHelper* gapTags, GeomGenerator* generator, OwnerArr<CurveLoop>* loops) const;

 private:
  struct Side {
    GCurve const* m_offset;
    double m_start, m_end;  // parameters of the offset curve
    double m_distance;      // inwards
    UVPolygon m_edge;       // with both ends
  };
  // Of the offset curves at the end of a side.
  struct Meeting {
    // How far beyond its end the curve meets the next one, and how far before its start that one does, in their parameters.
    // Negative where they have become shorter. 0 where they don't meet.
    double m_beyond = 0, m_before = 0;
    int m_turn = 0;        // 1 where the strips overlap, -1 where there is a gap, 0 where the outline goes straight on
    bool m_isFar = false;  // too far for the gap between the curves to be closed there
    // Where the outline goes straight on: a place at the corner that only the side which has moved farther has passed.
    std::optional<UV> m_besideStep = {};
  };
  Meeting findMeeting(Side const& side, Side const& next) const;

  enum Width { NARROW, MEDIUM, WIDE };  // MEDIUM: where new loops run
  double getReach(double toMeeting, Meeting const& meeting, Width width) const;
  Arr<UVPolygon> makeStrips(Width width) const;
  UVPolygon makeStrip(int i, Width width) const;
  UVPolygon makeWayToMeeting(UV const& corner, Side const& neighbour, double start, double end) const;
  UVPolygon makeGap(UVPolygon const& edge, Side const& last, Side const& next, Meeting const& meeting) const;

  int getNext(int i) const { return (i + 1) % m_sides.size(); }
  int getLast(int i) const { return (i + m_sides.size() - 1) % m_sides.size(); }

  Plane const& m_plane;
  UVPolygon const m_outline;
  double m_length = 0;  // of the outline
  Arr<Side> m_sides;
  Arr<Meeting> m_meetings;
};
