#pragma once

#include "Character/KRHealthComponent.h"
#include "Engine/DamageEvents.h"
#include "EngineUtils.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/PlayerState.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Keys.h"
#include "Player/KRPlayerController.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Walkers.h"

/** Plays on the obstacle course, with players who sit at clients of their own and act by their keys. */
class FHandsFixture : public FWalkerFixture
{
public:
	/** One player, as his client and the server know him. */
	struct FPlayer
	{
		FTestWorld* Client = nullptr;
		AKRCharacterPlayer* Own = nullptr;
		AKRCharacterPlayer* OnServer = nullptr;
	};

	/** Returns an item of Content/Equipment, such as "Mallet". */
	static UClass* Item(const FString& Name) { return LoadContentClass(TEXT("Equipment/Desc_") + Name); }

	static AKRCharacterPlayer* FindBody(UWorld* World, const FString& PlayerName)
	{
		for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
		{
			if (It->GetPlayerState() && It->GetPlayerState()->GetPlayerName() == PlayerName)
			{
				return *It;
			}
		}
		return nullptr;
	}

	/** Lets a player in, and the server start if it has not. He stands at a place and looks along X. */
	FPlayer Enter(const FString& Name, const FVector& Feet = FVector(0, -5000, 0))
	{
		if (!Server)
		{
			Server = &OpenWorld(CourseMap);
		}
		const FPlayer Player = Return(Name);
		MoveTo(Player, Feet);
		return Player;
	}

	/** Lets a player in where he left. */
	FPlayer Return(const FString& Name)
	{
		FPlayer Player;
		Player.Client = &OpenClient(*Server, TEXT("?Name=") + Name);
		Advance(0.5);
		Player.Own = CastChecked<AKRCharacterPlayer>(Player.Client->GetPlayer()->GetPawn());
		Player.OnServer = FindBody(*Server, Name);
		return Player;
	}

	void MoveTo(const FPlayer& Player, const FVector& Feet)
	{
		Place(Player.OnServer, Feet);
		Place(Player.Own, Feet);
		Advance(0.5);
	}

	FTestKeys KeysOf(const FPlayer& Player) { return FTestKeys(*this, Player.Client->GetPlayer()); }
	/** Taps a key, and waits until the server has answered. */
	void Tap(const FPlayer& Player, const FKey& Key)
	{
		KeysOf(Player).Tap(Key);
		Advance(0.3);
	}

	/** Turns the player's view to a point, and waits until the server knows. */
	void LookAt(const FPlayer& Player, const FVector& Point)
	{
		// The camera moves as the body turns, so the aim is corrected a few times.
		for (int32 Round = 0; Round < 4; ++Round)
		{
			Player.Own->GetController()->SetControlRotation((Point - Player.Own->GetCameraComponentWorldLocation()).Rotation());
			Advance(0.1);
		}
	}

	/** Puts equipment items into their kind of slot, on the server. Returns the equipment that was spawned for them. */
	static AKREquipment* Slot(AKRCharacterPlayer* Character, const FInventoryStack& Stack)
	{
		const TSubclassOf<AKREquipment> Class = UKREquipmentDescriptor::GetEquipmentClass(Stack.Item.ItemClass.Get());
		UKRInventoryComponentEquipment* const Slots = Character->GetEquipmentSlot(AKREquipment::GetEquipmentSlot(Class));
		const int32 Index = Slots->FindEmptyIndex();
		return Index != INDEX_NONE && Slots->AddStackToIndex(Index, Stack) > 0 ? Slots->GetStackEquipmentActorAtIdx(Index) : nullptr;
	}
	static AKREquipment* Slot(AKRCharacterPlayer* Character, const FString& Name, int32 NumItems = 1)
	{
		return Slot(Character, FInventoryStack(NumItems, Item(Name)));
	}

	static UKRInventoryComponentEquipment& HandsOf(const AKRCharacterPlayer* Character) { return *Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS); }
	static AKREquipment* HeldBy(const AKRCharacterPlayer* Character) { return Character->GetEquipmentInSlot(EEquipmentSlot::ES_ARMS); }

	/** Deals damage of a class of Content/DamageTypes, such as "Gas", and returns the health that it has cost. */
	static float Hurt(AKRCharacterPlayer* Character, const FString& Type, float Amount)
	{
		const float Before = Character->GetHealthComponent()->GetCurrentHealth();
		Character->TakeDamage(Amount, FDamageEvent(LoadContentClass(TEXT("DamageTypes/DamageType_") + Type)), nullptr, nullptr);
		return Before - Character->GetHealthComponent()->GetCurrentHealth();
	}

	/** Waits until a player who has just got his body can be hurt. */
	void OutliveRespawnProtection(const AKRCharacterPlayer* Character)
	{
		ASSERT_TRUE(AdvanceUntil([&] { return !Character->GetKRPlayerController()->IsProtectedByRespawn(); }));
	}

	/** Saves the world and starts the server again from the save. The clients must have been closed. */
	void RestartServer()
	{
		Advance(0.5);
		Save(*Server);
		CloseWorld(*Server);
		Server = &OpenWorld(CourseMap + FString(TEXT("?loadgame=Restart")));
	}

	FTestWorld* Server = nullptr;
};
