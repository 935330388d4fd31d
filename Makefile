# make example | test | bench | check | race | format. FOLDER=surfaces limits test, check and bench to one folder;
# for the tests also FOLDER=surfaces/revolved, or one file of them.
JOBS ?= $(shell nproc)
BUILD ?= build/release
CHECK ?= build/sanitize
OPTIONS ?=
FORMAT ?= -i
TOP = $(firstword $(subst /, ,$(FOLDER)))
TARGET = $(if $(FOLDER),test_$(TOP),all)
SUITES = $(shell grep -rhoP '^(TYPED_)?TEST\w*.\K\w+' tests/$(FOLDER) | sort -u | sed 's|.*|&.*:*/&.*:&/*|' | paste -sd:)
CTEST = $(if $(findstring /,$(FOLDER)),GTEST_FILTER='$(SUITES)') ctest -j $(JOBS) --output-on-failure \
	$(if $(FOLDER),-R '^$(TOP)/')

ifeq ($(wildcard tests/$(FOLDER)),)
  $(error There is no tests/$(FOLDER))
endif

.DEFAULT_GOAL = example
.PHONY: example test bench check race format packages
packages:
	@scripts/packages

$(BUILD)/build.ninja: | packages
	cmake -S . -B $(BUILD) -G Ninja $(OPTIONS)

$(CHECK)/build.ninja: | packages
	cmake -S . -B $(CHECK) -G Ninja -DMORFBASE_SANITIZE=ON $(OPTIONS)

example: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) house
	$(BUILD)/example/house example

test: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) $(TARGET)
	$(CTEST) --test-dir $(BUILD)

check: $(CHECK)/build.ninja
	ninja -C $(CHECK) -j $(JOBS) $(TARGET)
	$(CTEST) --test-dir $(CHECK)

race:
	$(MAKE) test FOLDER=threads BUILD=build/race OPTIONS='-DCMAKE_CXX_FLAGS=-fsanitize=thread $(OPTIONS)'

# The heap grows in large steps: else large cases measure how fast the system hands out pages.
bench: $(BUILD)/build.ninja
	ninja -C $(BUILD) -j $(JOBS) $(if $(FOLDER),bench_$(FOLDER),benches)
	@for b in $(BUILD)/bench/bench_$(or $(FOLDER),*); do MALLOC_TOP_PAD_=67108864 $$b --benchmark_min_time=0.1; done

format: packages
	@git ls-files '*.cpp' '*.h' | xargs -P $(JOBS) -n 20 clang-format $(FORMAT)
