/*
 * Gives the machine tests a clock in exact steps, places to build on and the item classes they
 * use. Tests open a world through the base class, put machines at the named places and let time
 * run with Play.
 */
#pragma once

#include "Character/KRCharacterPlayer.h"
#include "Machines.h"
#include "Player/KRPlayerController.h"
#include "UObject/StrongObjectPtr.h"

/** Plays with the sample machines, in frames whose length adds up without rounding errors. */
class FMachineFixture : public FBuildingFixture
{
public:
	static constexpr float Step = 1.f / 32.f;
	static inline const FVector Here = FVector(1000, 0, 0);
	static inline const FVector Before = FVector(0, 0, 0);
	static inline const FVector Behind = FVector(2000, 0, 0);

	/* Runs whole frames, rounded to the nearest number: 5.5 seconds are 176 frames, and Play(Step)
	   is one. */
	void Play(double Seconds)
	{
		for (int32 Frame = FMath::RoundToInt(Seconds / Step); Frame > 0; --Frame)
		{
			Tick(Step);
		}
	}

	/* Fails the test if part of the stack finds no room. */
	static void Add(UKRInventoryComponent* Inventory, UClass* Item, int32 Num) { EXPECT_EQ(Inventory->AddStack(FInventoryStack(Num, Item)), Num); }
	static AKRCharacterPlayer* GetBody(const APlayerController* Controller) { return CastChecked<AKRCharacterPlayer>(Controller->GetPawn()); }

private:
	/** Opening a world collects the content classes that nothing refers to. */
	UClass* Keep(UClass* Class) { return KeptClasses.Emplace_GetRef(Class).Get(); }
	/* Must stay above the classes below, whose initialisers fill it: members are initialised in
	   the order of their declaration. */
	TArray<TStrongObjectPtr<UClass>> KeptClasses;

public:
	UClass* const Ore = Keep(LoadContentClass(TEXT("Items/Desc_TinOre")));
	UClass* const Plate = Keep(LoadContentClass(TEXT("Items/Desc_TinPlate")));
	UClass* const Clay = Keep(LoadContentClass(TEXT("Items/Desc_Clay")));
	UClass* const Water = Keep(LoadContentClass(TEXT("Items/Desc_Water")));
	UClass* const Spring = Keep(LoadMachineClass(TEXT("Desc_QuickSpring")));
	UClass* const Stone = Keep(LoadMachineClass(TEXT("Desc_EchoStone")));
};
