#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Containers/StringConv.h"
#include "GameFramework/PlayerController.h"
#include "HologramFrame.h"
#include "Inventory/KRInventoryComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"
#include "SetValue.h"
#include "TestBuildGun.h"

/** Level ground, away from the players and from all else on the start map. */
inline const FVector Site(5000, 5000, 0);

/** Returns the names of the hologram's disqualifiers without their prefix, in alphabetical order and with blanks between them. */
inline FString ReasonsOf(const AKRHologram* Hologram)
{
	TArray<TSubclassOf<UKRConstructDisqualifier>> Classes;
	Hologram->GetConstructDisqualifiers(Classes);
	TArray<FString> Names;
	for (const UClass* Class : Classes)
	{
		Names.Add(Class->GetName().RightChop(4));
	}
	Names.Sort();
	return FString::Join(Names, TEXT(" "));
}

inline testing::AssertionResult IsNear(const FVector& Actual, const FVector& Expected)
{
	return Actual.Equals(Expected, 0.2) ? testing::AssertionSuccess()
										: testing::AssertionFailure() << TCHAR_TO_UTF8(*(Actual.ToString() + TEXT(" is not ") + Expected.ToString()));
}

/** A server with one builder, who has enough of everything. */
class FHologramFixture : public FBuildingFixture
{
public:
	void Equip(APlayerController* Controller)
	{
		Gun = ATestBuildGun::GiveTo(CastChecked<AKRCharacterPlayer>(Controller->GetPawn()));
		for (const TCHAR* Item : { TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinPlate") })
		{
			Gun->GetBuilderInventory()->AddStack(FInventoryStack(100, LoadContentClass(Item)), true);
		}
	}

	template<class T = AKRBuildable> T* Put(const TCHAR* Package, const FVector& Location, const FRotator& Rotation = FRotator::ZeroRotator)
	{
		return SpawnBuilding<T>(Server, LoadContentClass(Package), FTransform(Rotation, Location));
	}

	FTestWorld& Server = Open();
	ATestBuildGun* Gun = nullptr;
};
