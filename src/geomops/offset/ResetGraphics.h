// How new bodies are displayed.
#pragma once

class Geometry;

// Faces and edges keep their tags alone. Edges between faces that meet at less than the angle are hidden.
void resetGraphicsAndHideTangentEdges(Geometry* geom, double angleTol);
