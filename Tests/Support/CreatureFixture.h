#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRCreatureSubsystem.h"
#include "EngineUtils.h"
#include "FindActor.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "SetValue.h"
#include "World/KRTimeSubsystem.h"

/** Plays with the creatures of the sample game, and with a player who has no client. */
class FCreatureFixture : public FBuildingFixture
{
public:
	static constexpr const TCHAR* PlainMap = TEXT("/Tests/Maps/Nests");
	static constexpr const TCHAR* Boar = TEXT("Map/Char_MarshBoar");
	static constexpr const TCHAR* Hen = TEXT("Creature/Char_ReedHen");
	static constexpr const TCHAR* Spider = TEXT("Creature/Char_LoomSpider");

	static AKRCreatureSubsystem& SubsystemOf(UWorld* World) { return *AKRCreatureSubsystem::Get(World); }

	/** Lets a player in who stands at a place and does not move. */
	AKRCharacterPlayer* Enter(FTestWorld& World, const FVector& Feet, const TCHAR* Name = TEXT("Ada"))
	{
		APlayerController* const Controller = World.Join(FString(TEXT("?Name=")) + Name);
		EXPECT_TRUE(AdvanceUntil([&] { return Cast<AKRCharacterPlayer>(Controller->GetPawn()) != nullptr; }));
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Controller->GetPawn());
		Body->GetPlayerState<AKRPlayerState>()->SetCreatureHostility(EPlayerHostilityMode::PHM_Default);
		Stand(Body, Feet);
		return Body;
	}

	static void Stand(ACharacter* Character, const FVector& Feet)
	{
		Character->TeleportTo(Feet + FVector(0, 0, Character->GetSimpleCollisionHalfHeight() + 2.0), Character->GetActorRotation(), false, true);
	}

	/** Spawns a creature that looks along X, as a cheat would. */
	AKRCreature* SpawnCreature(UWorld* World, const TCHAR* Class, const FVector& Feet)
	{
		UClass* const CreatureClass = LoadContentClass(Class);
		const double HalfHeight = GetDefault<AKRCreature>(CreatureClass)->GetDefaultHalfHeight();
		AKRCreature* const Creature = World->SpawnActor<AKRCreature>(CreatureClass, FTransform(Feet + FVector(0, 0, HalfHeight + 2.0)));
		Advance(0.1);
		return Creature;
	}

	/** Saves the plain, and opens it again from the save. */
	FTestWorld& RestartPlain(FTestWorld& World)
	{
		Save(World);
		CloseWorld(World);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		return OpenWorld(PlainMap + FString(TEXT("?loadgame=Restart")));
	}

	static void Kill(AKRCreature* Creature) { Creature->GetHealthComponent()->Kill(); }

	/** Lets in-game days pass at once. */
	void PassDays(UWorld* World, int32 NumDays)
	{
		AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get(World);
		SetValue(Time, TEXT("mNumberOfPassedDays"), Time->GetPassedDays() + NumDays);
		Advance(0.1);
	}
};
