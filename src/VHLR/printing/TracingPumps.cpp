/*
 * Makes the pipe of each tracing stage and hands the calls on its pump straight to that pipe.
 * prime() has to come first, because the other calls use the pipe without asking whether there is
 * one.
 */
#include "VHLR/printing/TracingPumps.h"

#include <utility>

#include "VHLR/printing/TracingPipes.h"

// The cast isn't checked: only pipes of this family may be assigned.
static VhlrPipeBase& getPipeOf(PumpVhlrImplBase const& pump) { return static_cast<VhlrPipeBase&>(*pump.getPipe()); }

void PumpVhlrImplBase::push(Owner<GLineVhlr> line) { getPipeOf(*this).push(std::move(line)); }
void PumpVhlrImplBase::reserve(int numLines) { getPipeOf(*this).reserve(numLines); }
void PumpVhlrImplBase::setSequence(int sequence) { getPipeOf(*this).setSequence(sequence); }

bool PumpFork::prime(GProcessorVhlr* processor, PumpVhlrOutput& output) {
  return assignAndPrime(new PipeFork(processor, static_cast<PipeVhlrOutput*>(output.getPipe())));
}

bool PumpTracing::prime(GProcessorVhlr* processor, PipeVhlrOutput* output) {
  return assignAndPrime(new PipeTracing(processor, output, this));
}

bool PumpVhlrOutput::prime(GOutputVhlrPrint* output) { return assignAndPrime(new PipeVhlrOutput(output)); }
