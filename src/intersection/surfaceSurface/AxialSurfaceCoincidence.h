// Whether two surfaces about an axis are the same in space.
#pragma once

class ConeSurf;
class CylSurf;
class SurfRev;
class SurfaceComparison;

bool areCoincident(CylSurf const& cyl1, CylSurf const& cyl2, SurfaceComparison* comparison);
bool areCoincident(ConeSurf const& cone1, ConeSurf const& cone2, SurfaceComparison* comparison);
bool areCoincident(SurfRev const& surf1, SurfRev const& surf2, SurfaceComparison* comparison);
