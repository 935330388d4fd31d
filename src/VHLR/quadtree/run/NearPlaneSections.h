// Lines where the near plane of a perspective view cuts faces.
#pragma once

#include "basalt/Containers.h"

class FaceVHLR;
class HolderVHLR;
class LineVHLR;
class Outline;

// The plane opens the outlines of what it cuts. These lines close them: they aren't drawn, but other lines and fillings are
// cut where they pass behind them. Nothing in a parallel view.
void addNearPlaneSections(HolderVHLR& holder);
bool isNearPlaneSection(LineVHLR const& line);
// Whether it is one of that face. Who looks at the front of the face has the rest of it on the left of the line.
bool isNearPlaneSection(LineVHLR const& line, FaceVHLR const& face);
// Sections run on outside the crop region, where nothing is seen of them.
void addSectionInCropRegion(LineVHLR const& section, Outline& box);
