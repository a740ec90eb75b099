/*
 * Gives conveyor tests a ready server and one remote player, so that a test can start at once with
 * placing things. The constructor unlocks the recipes first and then joins Ada, whom the tests
 * drive as the client. A source and a depot form the two ends of a line, and the clay counted in
 * the depot shows whether items got through.
 */
#pragma once

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "FindActor.h"
#include "Ports.h"
#include "RemoteBuilders.h"

inline constexpr const TCHAR* SlowBeltRecipe = TEXT("Conveyors/Recipe_BeltCanvas");
inline constexpr const TCHAR* FastBeltRecipe = TEXT("Conveyors/Recipe_BeltSteel");
inline constexpr const TCHAR* SlowLiftRecipe = TEXT("Conveyors/Recipe_LiftCanvas");
inline constexpr const TCHAR* FastLiftRecipe = TEXT("Conveyors/Recipe_LiftSteel");
inline constexpr const TCHAR* TrestleRecipe = TEXT("Conveyors/Recipe_Trestle");
inline constexpr const TCHAR* StackableRecipe = TEXT("Conveyors/Recipe_TrestleStackable");
inline constexpr const TCHAR* LiftHoleRecipe = TEXT("Conveyors/Recipe_LiftHole");

/** A server on which conveyors are unlocked, and a client who builds them. */
class FConveyorBuilders : public FRemoteBuilders
{
public:
	explicit FConveyorBuilders(bool bUnlockPoles = true)
	{
		Unlock({ SlowBeltRecipe, FastBeltRecipe, SlowLiftRecipe, FastLiftRecipe, StackableRecipe, LiftHoleRecipe });
		/* With false, the plain trestle, the bracket and the hanger are not unlocked here, while
		   the stackable trestle is in either case. */
		if (bUnlockPoles)
		{
			Unlock({ TrestleRecipe, TEXT("Conveyors/Recipe_BeltBracket"), TEXT("Conveyors/Recipe_BeltHanger") });
		}
		Ada = AddBuilder(TEXT("?Name=Ada"));
	}

	/** Spawns a building on the server that never runs out of clay. */
	AKRBuildable* PutSource(const FVector& Location, double Yaw = 0)
	{
		AKRBuildable* const Source = Put(TEXT("/Tests/Conveyors/Build_Wellspring"), Location, FRotator(0, Yaw, 0));
		Source->FindComponentByClass<UKRInventoryComponent>()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_Clay"))));
		return Source;
	}

	AKRBuildable* PutDepot(const FVector& Location, double Yaw = 0) { return Put(TEXT("Buildables/Build_Depot"), Location, FRotator(0, Yaw, 0)); }

	static int32 CountClay(const AActor* Depot)
	{
		/* The actor must own an inventory, since the component is used without a check. */
		return Depot->FindComponentByClass<UKRInventoryComponent>()->GetNumItems(LoadContentClass(TEXT("Items/Desc_Clay")));
	}
};
