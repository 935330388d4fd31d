/*
 * Registers the two tag classes, each with its two fields.
 */
#include "history/TagEnd.h"

A_CLASS(TagEnd, ADDTable{4, 1, {A_FIELD(TagEnd, m_tag), A_FIELD(TagEnd, m_end)}})
A_CLASS(TagPair, ADDTable{4, 1, {A_FIELD(TagPair, m_first), A_FIELD(TagPair, m_second)}})
