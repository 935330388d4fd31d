/*
 * Describes the test face to the object system, with its height as the listed field.
 */
#include "pictor/nodes/TestBody.h"

A_CLASS(TestPlaneFace, ADDTable{8, 0, {A_FIELD(TestPlaneFace, m_height)}})
