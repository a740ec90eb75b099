#pragma once

#include "CountActors.h"
#include "CountItems.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/Texture.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRBoomBoxRemoteCallObject.h"
#include "Equipment/KREquipmentBoomBox.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "Inventory/KRItemPickup.h"
#include "Materials/MaterialInterface.h"
#include "Progression/KRUnlockSubsystem.h"

/** Plays with the rattle box, the music player of the sample game. */
class FMusicFixture : public FHandsFixture
{
public:
	static UClass* BoxItem() { return Item(TEXT("RattleBox")); }
	static UClass* BoxClass() { return LoadContentClass(TEXT("Equipment/RattleBox")); }
	static UClass* Tape(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Inventory/Tape_")) + Name); }

	/** Returns the music player in a character's hand. */
	static AKRBoomBoxPlayer* BoxOf(const AKRCharacterPlayer* Character)
	{
		const AKREquipmentBoomBox* const Handle = Cast<AKREquipmentBoomBox>(HeldBy(Character));
		return Handle ? Handle->GetBoomBoxPlayer() : nullptr;
	}

	/** Returns the name of the cover that a music player's tape shows. */
	static FString CoverOf(const AKRBoomBoxPlayer* Box)
	{
		const UMaterialInterface* const Material = Box->GetMesh()->GetMaterial(0);
		UTexture* Cover = nullptr;
		return Material && Material->GetTextureParameterValue(TEXT("Albedo"), Cover) && Cover ? Cover->GetName() : FString();
	}

	static int32 SongOffset(AKRBoomBoxPlayer* Box) { return Box->GetState().mSongOffsetMS; }

	/** Gives a player the music player and lets him load and start a tape by his keys. */
	void StartMusic(const FPlayer& Player)
	{
		AKRUnlockSubsystem::Get(*Server)->UnlockTape(Tape(TEXT("QuayDances")));
		Slot(Player.OnServer, TEXT("RattleBox"));
		Advance(0.5);
		Tap(Player, EKeys::T);
		Advance(1.5);
		Tap(Player, EKeys::LeftMouseButton);
		Advance(0.5);
	}

	/** Lets the player put the music player down where he looks. */
	void PutDownAt(const FPlayer& Player, const FVector& Place)
	{
		LookAt(Player, Place);
		Tap(Player, EKeys::R);
	}

	/** Expects one music player in the server's world, in whatever form, with one actor for each equipment or for itself. */
	void ExpectOneBox(const char* When) const
	{
		int32 NumPutDown = 0, NumDropped = 0;
		for (TActorIterator<AKRBoomBoxPlayer> It(*Server); It; ++It)
		{
			NumPutDown += It->IsPutDown();
		}
		for (TActorIterator<AKRItemPickup> It(*Server); It; ++It)
		{
			NumDropped += It->GetPickupItems().Item.ItemClass == BoxItem() ? It->GetNumItems() : 0;
		}
		EXPECT_EQ(CountItems(*Server, BoxItem()) + NumPutDown + NumDropped, 1) << When;
		EXPECT_EQ(CountActors<AKRBoomBoxPlayer>(*Server), CountActors<AKREquipmentBoomBox>(*Server) + NumPutDown) << When;
	}
};
