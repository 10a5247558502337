# make run       builds the game and starts it        ARGS=-language=french: options of the game; WINDOW=: full screen
# make game      only builds it                       PRESET=release: without assertions
# make launcher  starts the game from its launcher
# make test      builds and runs the tests            PRESET=asan or tsan: with sanitizers
# make pictures  takes new pictures of the missions for the menus
# make films     records new films of the missions for the menus
# make bench     measures speeds                      ONLY=containers: one group of scenes
# make format    formats the sources
#
# BUILD=folder keeps a separate build. DATA=build/dev/game copies the game's data from there, because a build with
# sanitizers takes minutes to make it.

BUILD ?= build
PRESET ?= $(if $(filter bench,$(MAKECMDGOALS)),bench,dev)
WINDOW = -subwindow -winsize=1280,720
OUT := $(abspath $(BUILD))/$(PRESET)

# ccache uses the compiler's list of headers instead of preprocessing each new file itself.
export CCACHE_DEPEND := 1

.PHONY: run launcher test pictures films bench format game build configure
.NOTPARALLEL:

configure:
	@tools/setup
	@test -f $(OUT)/build.ninja -a -z "$(DATA)" || cmake --preset $(PRESET) -B $(OUT) $(if $(DATA),-DDATA_FROM=$(abspath $(DATA))) >/dev/null

build: configure
	@cmake --build $(OUT)

game: configure
	@cmake --build $(OUT) --target Gravecall game_data

# Copies that are started this way find only each other. GRAVECALL_ROOM= opens them to the network. Servers are always
# open.
run launcher: export GRAVECALL_ROOM ?= $(if $(findstring -server=,$(ARGS)),,1)
run: game
	@tools/run $(OUT)/game/bin/Gravecall $(WINDOW) $(ARGS)

launcher: game
	@cmake --build $(OUT) --target Launcher
	@tools/run $(OUT)/game/Launcher $(ARGS)

test: build
	@cd $(OUT) && ctest --output-on-failure -j $$(nproc)

pictures: build
	@MISSION_PICTURES=$(abspath src/data/missions) $(OUT)/tests/program_test --gtest_also_run_disabled_tests \
		--gtest_filter=MissionPictures.*

films: build
	@FILMS=$(abspath src/data/films) $(OUT)/tests/scenes_test --gtest_also_run_disabled_tests \
		--gtest_filter=RecordedFilms.*

bench:
	@tools/setup librecast-dev libenet-dev
	@cmake --preset $(PRESET) -B $(OUT) >/dev/null
	@cmake --build $(OUT) --target bench
	@$(OUT)/benchmarks/bench $(ONLY)

format:
	@git ls-files '*.cpp' '*.h' | xargs clang-format -i
