// The end of a triangulation attempt that can't go on.
#pragma once

class TriangulationFailed {};
