#pragma once

#include "Equipment/KREquipment.h"
#include "KREquipmentBoomBox.generated.h"

class AKRBoomBoxPlayer;

/**
 * The portable music player as hand equipment. The music comes from a second actor, which can also stand in the world by itself.
 *
 * The two live together: this spawns a player actor unless it is given one, and destroys it at the end. While this is equipped, the player actor is
 * attached to it, and otherwise to the eyes of the character.
 */
UCLASS()
class TESSELLARIS_API AKREquipmentBoomBox : public AKREquipment
{
	GENERATED_BODY()

public:
	AKREquipmentBoomBox();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Makes a player actor the one that this equipment carries, and destroys the one that it has carried. Server only. */
	void SetBoomBoxPlayer( AKRBoomBoxPlayer* player );
	AKRBoomBoxPlayer* GetBoomBoxPlayer() const { return mBoomBoxPlayer; }
	/** Forgets the player actor without touching it. */
	void ReleaseBoomBoxPlayer() { mBoomBoxPlayer = nullptr; }
	/** Lets the new player actor go on with the montage that the old one plays. Both may be null. */
	static void TransferMontagesToNewBoomBoxPlayer( const AKRBoomBoxPlayer* oldPlayer, const AKRBoomBoxPlayer* newPlayer );

	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void OnBeginTurbobassSequence();
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void OnMenuOpen();
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayEquipEffects();
	UFUNCTION( BlueprintImplementableEvent, Category = "BoomBox" )
	void PlayStingerEffects();

protected:
	/** Hides and shows the player actor's mesh too. */
	void SetEquipmentVisibility_Implementation( bool isVisible ) override;
	void WasEquipped_Implementation() override;
	void WasUnEquipped_Implementation() override;
	void WasSlottedIn_Implementation( AKRCharacterPlayer* holder ) override;
	void WasRemovedFromSlot_Implementation() override;
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;
	void AddEquipmentActionBindings() override;

private:
	AKRBoomBoxPlayer* SpawnBoomBoxPlayer();
	/** Tells the player actor that it belongs to this. */
	void LinkBoomBoxPlayer();
	/** Attaches the player actor to this while it is equipped, or else to the eyes of its owning character, and sets the matching mode. */
	void PlaceBoomBoxPlayer();
	static void AttachToEyes( AKRBoomBoxPlayer& player, AKRCharacterPlayer& character );

	void Input_PlayPause( const FInputActionValue& actionValue );
	void Input_Turbobass( const FInputActionValue& actionValue );
	void Input_ToggleMenu( const FInputActionValue& actionValue );
	void Input_PutDown( const FInputActionValue& actionValue );

	UFUNCTION()
	void OnRep_BoomBoxPlayer( AKRBoomBoxPlayer* oldPlayer );

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BoomBoxPlayer )
	TObjectPtr<AKRBoomBoxPlayer> mBoomBoxPlayer;

	/** The item's state, which may arrive before there is a player actor. */
	UPROPERTY( Transient )
	FKRDynamicStruct mCachedItemState;
};
