/*
 * Builds the table of scenes on which the placement sweep tries its buildings. The constants
 * before the table are the viewpoints, aims and props that several stages share, relative to the
 * origin of a stage, where height 0 is the ground. For each stage, the sweep spawns the props,
 * lays the line if there is one, and then takes the build steps of a building with the aims.
 * Moving a prop therefore means moving the aims that point at it.
 */
#include "PlacementStages.h"

const TArray<FPlacementStage>& GetPlacementStages()
{
	using FProps = TArray<FPlacementStage::FProp>;
	using FAims = TArray<FStageAim>;

	const FVector Far(2000, 0, 0);
	const FVector FromAhead(600, 0, 100);
	const FVector FromBehind(-600, 0, 100);
	const FVector FromAbove(0, 0, 1000);
	const FVector FromBelow(0, -100, -300);
	// Two of the same building, one at the origin and one 2000 further along X, leave a gap for a
	// line between them.
	const auto Pair = [&Far](const TCHAR* Package) { return FProps{ { Package }, { Package, Far } }; };
	// The origin moves the stage to a resource of the map, so the aim stays at zero and looks
	// straight down from 1000 above.
	const auto Resource = [&FromAbove](const TCHAR* Name, const FVector& Origin, const FProps& Props = {})
	{ return FPlacementStage{ .Name = Name, .Aims = { { FVector::ZeroVector, FromAbove } }, .Props = Props, .Origin = Origin, .bIsResource = true }; };

	const FAims Ground = { { FVector::ZeroVector }, { FVector(1600, 0, 0) } };
	// A slab at height 50 has its top at 100, which is where the first aim meets the hole.
	const FAims IntoHole = { { FVector(0, 0, 100) }, { FVector(1600, 0, 0) } };
	// Starts on the ground and ends at the underside of a slab at height 850, which is at 800. The
	// eye for that second aim is at 500, below the slab.
	const FAims UpToHole = { { FVector::ZeroVector, FVector(0, -500, 400) }, { FVector(0, 0, 800), FromBelow } };
	const FProps Granaries = Pair(TEXT("Machines/Build_Granary"));
	// The ports face each other across the gap, so the player looks at both from inside it: his
	// eye is at 800 along X for the first port and at 1200 for the second.
	const FAims BeltPorts = { { FVector(200, 0, 100), FromAhead }, { FVector(1800, 0, 100), FromBehind } };
	// These props are raised by 200, which Pair cannot do, and the aims at their ports are higher
	// to match.
	const FProps Cisterns = { { TEXT("Pipes/Build_Cistern"), FVector(0, 0, 200) }, { TEXT("Pipes/Build_Cistern"), FVector(2000, 0, 200) } };
	const FAims PipePorts = { { FVector(200, 0, 210), FromAhead }, { FVector(1800, 0, 210), FromBehind } };
	const FProps Masts = Pair(TEXT("Power/Build_Mast"));
	// Both aims look along X from the same side, with the eye 600 before the socket and 100 above
	// it.
	const FAims Sockets = { { FVector(0, 0, 400), FromBehind }, { FVector(2000, 0, 400), FromBehind } };
	const TCHAR* const Slab = TEXT("Architecture/Build_Slab");

	// The table is built in the first call and lives on, so a pointer to a stage stays valid; the
	// sweep keeps such pointers. The values in braces are the name, the aims, the props, the
	// recipe of the line and its aims, in this order, so a stage with a line but no props needs
	// empty braces between. The aims for a line must fit those of the stage: a tube laid with
	// Ground runs from 0 to 1600, and the stage on it aims at 800, the middle.
	static const TArray<FPlacementStage> Stages = {
		{ TEXT("on the ground"), Ground },
		{ TEXT("on a floor"), { { FVector(0, 0, 100) }, { FVector(1600, 0, 100) } }, { { Slab, FVector(0, 0, 50) }, { Slab, FVector(1600, 0, 50) } } },
		{ TEXT("at the edge of a floor"), { { FVector(380, -380, 100) }, { FVector(380, 1200, 0) } }, { { Slab, FVector(0, 0, 50) } } },
		{ TEXT("under a ceiling"), { { FVector(0, 0, 750), FromBelow }, { FVector(1600, 0, 0) } }, { { Slab, FVector(0, 0, 800) } } },
		{ TEXT("on a wall"), { { FVector(0, 0, 200), FromAhead }, { FVector(1600, 0, 0) } }, { { TEXT("Architecture/Build_Wall") } } },
		{ TEXT("between belt ports"), BeltPorts, Granaries },
		{ TEXT("on a belt"), { { FVector(1000, 0, 100), FromAbove } }, Granaries, TEXT("Conveyors/Recipe_BeltCanvas"), BeltPorts },
		{ TEXT("on a splitter"), { { FVector(0, 0, 100), FromAbove } }, { { TEXT("Conveyors/Build_Splitter"), FVector(0, 0, 100) } } },
		{ TEXT("on a lift"), { { FVector(0, 0, 300), FromBehind } }, { { TEXT("Conveyors/Build_LiftCanvas"), FVector(0, 0, 100) } } },
		{ TEXT("in a lift hole"), IntoHole, { { Slab, FVector(0, 0, 50) }, { TEXT("Conveyors/Build_LiftHole"), FVector(0, 0, 50) } } },
		{ TEXT("in a pipe hole"), IntoHole, { { Slab, FVector(0, 0, 50) }, { TEXT("Conveyors/Build_PipeHole"), FVector(0, 0, 50) } } },
		{ TEXT("under a lift hole"), UpToHole, { { Slab, FVector(0, 0, 850) }, { TEXT("Conveyors/Build_LiftHole"), FVector(0, 0, 850) } } },
		{ TEXT("under a pipe hole"), { { FVector(1600, 0, 0) }, UpToHole[1] },
			{ { Slab, FVector(0, 0, 850) }, { TEXT("Conveyors/Build_PipeHole"), FVector(0, 0, 850) } } },
		{ TEXT("between pipe ports"), PipePorts, Cisterns },
		{ TEXT("on a pipe"), { { FVector(1000, 0, 200), FromAbove } }, Cisterns, TEXT("Pipes/Recipe_PipeClay"), PipePorts },
		{ TEXT("on a tube"), { { FVector(800, 0, 150), FromAbove } }, {}, TEXT("Pipes/Recipe_Tube"), Ground },
		{ TEXT("at the end of a tube"), { { FVector(0, 0, 150), FromBehind } }, {}, TEXT("Pipes/Recipe_Tube"), Ground },
		{ TEXT("between masts"), Sockets, Masts },
		{ TEXT("on a wire"), { { FVector(1000, 0, 600), FromAbove }, { FVector(1000, 800, 0) } }, Masts, TEXT("Power/Recipe_TinWire"), Sockets },
		{ TEXT("on a wall bracket"), { { FVector(0, 0, 200), FromAhead } }, { { TEXT("Power/Build_WallBracket"), FVector(0, 0, 200) } } },
		{ TEXT("on a switch"), { { FVector(0, 0, 100) } }, { { TEXT("Power/Build_KnifeSwitch") } } },
		{ TEXT("on a track"), { { FVector(2400, 0, 50), FromAbove } }, {}, TEXT("Railroad/Recipe_Track"),
			{ { FVector::ZeroVector }, { FVector(6000, 0, 0) } } },
		{ TEXT("beside a station"), { { FVector(-600, 600, 1200), FromAbove } }, { { TEXT("Railroad/Build_Halt") } } },
		Resource(TEXT("on ore"), FVector(-35000, -30000, 0)),
		Resource(TEXT("on a miner"), FVector(-40000, -30000, 0), { { TEXT("Extraction/Build_Auger") } }),
		Resource(TEXT("on oil"), FVector(-40000, -40000, 0)),
		Resource(TEXT("on a geyser"), FVector(-35000, -40000, 0)),
		Resource(TEXT("on a gas core"), FVector(-40000, -20000, 0)),
		Resource(TEXT("on a gas vent"), FVector(-38000, -21000, 0)),
		Resource(TEXT("on water"), FVector(-20000, -43000, 0)),
	};
	return Stages;
}
