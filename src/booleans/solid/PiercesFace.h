// Whether an edge of one body goes through a face of the other or only touches it.
#pragma once

struct ConstEdgeFaceIntPnt;
struct XYZ;

// For a point inside both. The edge's tangent and the face's normal there may have any length.
//
// What was meant to lie in a face may lean against it by a trace of rounding. So a straight edge within a tenth of a degree only
// touches a planar face if it stays within the tolerance of its plane as far as the face reaches.
bool piercesFace(ConstEdgeFaceIntPnt const& pnt, XYZ const& tangent, XYZ const& normal, double tol);
