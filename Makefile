# make           builds the game                      PRESET=release: without assertions
# make run       builds the game and starts it        ARGS=-language=french: options of the game; WINDOW=: full screen
# make launcher  starts the game from its launcher
# make test      builds and runs the tests            PRESET=asan or tsan: with sanitizers
# make pictures  takes new pictures of the missions for the menus
# make films     records films of the missions for the menus    ONLY=Fort_LVL01: one of them
# make bench     measures speeds                      ONLY=containers: one group of scenes
# make format    formats the sources
#
# Each installs the packages that it needs. BUILD=folder keeps a separate build. DATA=build/dev/game copies the game's
# data from there this time, because a build with sanitizers takes minutes to make it.

BUILD ?= build
PRESET ?= $(if $(filter bench,$(MAKECMDGOALS)),bench,dev)
WINDOW = -subwindow -winsize=1280,720
OUT := $(BUILD)/$(PRESET)

# ccache uses the compiler's list of headers instead of preprocessing each new file itself.
export CCACHE_DEPEND := 1

.DEFAULT_GOAL := game
.PHONY: run launcher test pictures films bench format game build configure
.NOTPARALLEL:

# $(call prepare,PARTS,OPTIONS) installs what these parts need, and configures the build with these options of CMake. It
# begins without the tests, and keeps them once they have been asked for.
prepare = tools/setup $(1) && cmake --preset $(PRESET) -B "$(OUT)" -DDATA_FROM="$(DATA)" \
	$$(test -f "$(OUT)/CMakeCache.txt" || echo -DTESTS=OFF) $(2) >/dev/null

game:
	@$(call prepare,game)
	@cmake --build "$(OUT)" --target Gravecall game_data

configure:
	@$(call prepare,game launcher tests,-DTESTS=ON)

build: configure
	@cmake --build "$(OUT)"

# Copies that are started this way find only each other. GRAVECALL_ROOM= opens them to the network. Servers are always
# open.
run launcher: export GRAVECALL_ROOM ?= $(if $(findstring -server=,$(ARGS)),,1)
# exec: a signal that ends make has to reach the program, not a shell that waits for it.
run: game
	@exec tools/run "$(OUT)/game/bin/Gravecall" $(WINDOW) $(ARGS)

launcher: game
	@$(call prepare,launcher)
	@cmake --build "$(OUT)" --target Launcher
	@exec tools/run "$(OUT)/game/Launcher" $(ARGS)

test: build
	@ctest --test-dir "$(OUT)" --output-on-failure -j $$(nproc)

pictures: build
	@MISSION_PICTURES="$(CURDIR)/src/data/missions" "$(OUT)/tests/program_test" --gtest_also_run_disabled_tests \
		--gtest_filter=MissionPictures.*

films: build
	@FILMS="$(CURDIR)/src/data/films" "$(OUT)/tests/scenes_test" --gtest_also_run_disabled_tests \
		--gtest_filter=RecordedFilms.*

bench:
	@$(call prepare,game benchmarks,-DBENCHMARKS=ON)
	@cmake --build "$(OUT)" --target bench
	@"$(OUT)/benchmarks/bench" $(ONLY)

format:
	@tools/setup format
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i
