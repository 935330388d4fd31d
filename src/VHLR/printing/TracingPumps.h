// Through these, lines enter the stages of parallel tracing.
#pragma once

#include "VHLR/bsp/GLineVhlr.h"
#include "basalt/Threads.h"

class GOutputVhlrPrint;
class GProcessorVhlr;
class PipeVhlrOutput;
class PumpVhlrOutput;

// Holds the pipe of one stage. The lines that it takes travel in batches.
class PumpVhlrImplBase : public PipeHolder {
 public:
  // Gives the line its number. Never closes a batch.
  virtual void push(Owner<GLineVhlr> line);
  // Closes the batch unless it has room for so many more lines; with 0 in any case.
  virtual void reserve(int numLines);
  // The number of the lines that follow.
  virtual void setSequence(int sequence);
};

// The drawing thread pushes the lines that are to be traced.
class PumpFork : public PumpVhlrImplBase {
 public:
  // For a new viewport, whose output pump is primed already.
  bool prime(GProcessorVhlr* processor, PumpVhlrOutput& output);
};

// A tracing task pushes the visible pieces of the lines of one batch.
class PumpTracing : public PumpVhlrImplBase {
 public:
  bool prime(GProcessorVhlr* processor, PipeVhlrOutput* output);
};

// Passes the visible pieces to the output, on the drawing thread and in the order of their lines.
class PumpVhlrOutput : public PumpVhlrImplBase {
 public:
  bool prime(GOutputVhlrPrint* output);
};
