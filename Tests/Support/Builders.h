#pragma once

#include "Equipment/KRBuildGunBuild.h"
#include "FindActor.h"
#include "GameFramework/PlayerState.h"
#include "Inventory/KRInventoryComponent.h"
#include "Keys.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRItemDescriptor.h"
#include "Walkers.h"

/** A player who uses his own build gun with his own view and keys, on a client or as the host. */
class FTestBuilder
{
public:
	/** Takes the player of a world, which is a client of the server or the server itself, and stands him at a place. */
	FTestBuilder(FWorldFixture& InFixture, FTestWorld& Server, FTestWorld& InWorld, const FVector& Feet)
		: World(InWorld)
		, Keys(InFixture, InWorld.GetPlayer())
		, Fixture(InFixture)
	{
		Fixture.AdvanceUntil(
			[&]
			{
				Character = Cast<AKRCharacterPlayer>(World.GetPlayer()->GetPawn());
				return Character && Character->GetBuildGun() && Character->GetPlayerState();
			},
			10);
		for (TActorIterator<AKRCharacterPlayer> It(Server); It; ++It)
		{
			if (It->GetPlayerState() && It->GetPlayerState()->GetPlayerId() == Character->GetPlayerState()->GetPlayerId())
			{
				ServerCharacter = *It;
			}
		}
		FWalkerFixture::Place(ServerCharacter, Feet);
		FWalkerFixture::Place(Character, Feet);
		Fixture.Advance(0.5);
	}

	AKRBuildGun& Gun() const { return *Character->GetBuildGun(); }
	AKRBuildGun& ServerGun() const { return *ServerCharacter->GetBuildGun(); }
	UKRBuildGunStateBuild& BuildState() const { return *Gun().GetBuildState(); }
	AKRHologram* Hologram() const { return BuildState().GetHologram(); }
	AKRHologram* ServerHologram() const { return ServerGun().GetBuildState()->GetHologram(); }

	/** These two work on the server's inventory, with an item such as "Items/Desc_Clay". */
	void Give(const TCHAR* Item, int32 Num) const { ServerCharacter->GetInventory()->AddStack(FInventoryStack(Num, LoadContentClass(Item)), true); }
	int32 Count(const TCHAR* Item) const { return ServerCharacter->GetInventory()->GetNumItems(LoadContentClass(Item)); }

	/** Chooses a recipe as a hotbar key does, and waits until the gun is in his hand. */
	void Choose(const TCHAR* Recipe) const
	{
		Character->HotKeyRecipe(LoadContentClass(Recipe));
		Fixture.AdvanceUntil([&] { return Gun().IsInState(EBuildGunState::BGS_BUILD) && ServerGun().IsInState(EBuildGunState::BGS_BUILD); }, 10);
		Fixture.Advance(0.1);
	}

	/** Turns his view to a point, and lets the gun follow. */
	void LookAt(const FVector& Target) const
	{
		// The camera moves a little when he turns.
		for (int32 Pass = 0; Pass < 3; ++Pass)
		{
			FVector Eye;
			FRotator Rotation;
			World.GetPlayer()->GetPlayerViewPoint(Eye, Rotation);
			World.GetPlayer()->SetControlRotation((Target - Eye).Rotation());
			Fixture.Advance(0.1);
		}
	}

	/** Asks for a new body after his death, and waits for it. Returns false if none comes. This builder still refers to the old body. */
	bool Respawn() const
	{
		const TWeakObjectPtr<APawn> OldBody = Character;
		CastChecked<AKRPlayerController>(World.GetPlayer())->StartRespawn();
		const bool bHasNewBody = Fixture.AdvanceUntil([&] { return World.GetPlayer()->GetPawn() && World.GetPlayer()->GetPawn() != OldBody.Get(); }, 20);
		Fixture.Advance(1);
		return bHasNewBody;
	}

	void Click() const { Keys.Tap(EKeys::LeftMouseButton); }

	FTestWorld& World;
	FTestKeys Keys;
	AKRCharacterPlayer* Character = nullptr;
	AKRCharacterPlayer* ServerCharacter = nullptr;

private:
	FWorldFixture& Fixture;
};
