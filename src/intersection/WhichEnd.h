// The ends of an edge.
#pragma once

enum WhichEnd : int { START_OF_EDGE = 0, END_OF_EDGE = 1, NOT_AN_ENDPOINT = 2 };
