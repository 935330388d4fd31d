// For algorithms that go another way where a result isn't valid: they ask without a report. Loops may touch.
#pragma once

class Face;
class Geometry;
class TessEpsCntrl;

bool isSoundFace(Face const& face, TessEpsCntrl const& tols);
bool isSoundSolid(Geometry const& geom);
bool isSoundShell(Geometry const& geom);  // it may be closed, or empty
