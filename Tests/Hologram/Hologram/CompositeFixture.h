#pragma once

#include "HologramFixture.h"
#include "HologramTypes.h"

inline constexpr const TCHAR* SmelterRecipe = TEXT("Machines/Recipe_Smelter");
inline constexpr const TCHAR* RollerRecipe = TEXT("Machines/Recipe_Roller");
inline constexpr const TCHAR* JoinerRecipe = TEXT("Machines/Recipe_Joiner");
inline constexpr const TCHAR* StilthouseRecipe = TEXT("Buildables/Recipe_Stilthouse");
inline constexpr const TCHAR* WallLampRecipe = TEXT("Power/Recipe_WallLamp");

/** A server with one builder, in whose world the smelter can have a hologram with children. */
class FCompositeFixture : public FHologramFixture
{
public:
	/** Gives the smelter an ACompositeHologram. */
	void UseCompositeSmelter()
	{
		ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Machines/Build_Smelter")))->mHologramClass = ACompositeHologram::StaticClass();
	}
};
