#pragma once

#include "Math/Rotator.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRPlayerCinematicDriver.generated.h"

class AKRCharacterPlayer;
class AKREquipment;
class AKRPlayerState;
class UKRAmmoType;
class UKREmote;
class UKREquipmentDescriptor;
enum class EDefaultEquipmentAction : uint8;

/**
 * Plays a player character, which is its outer, in place of a player.
 *
 * A sequence moves the character and sets the wishes of this object. The driver turns both into input, so that the character walks, jumps and uses its
 * equipment as a player's does. Content adds to that in subclasses. The actions do nothing where the character lacks what they need.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRPlayerCinematicDriver : public UObject
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;

	/** The character calls these four: when it has created the driver, when it has begun play, in each frame, and before it drops the driver. */
	virtual void AttachToOwner();
	virtual void OwnerBeginPlay();
	virtual void UpdateCinematicDriver( float deltaTime );
	virtual void DestroyCinematicDriver();

	UFUNCTION( BlueprintPure, Category = "Cinematic" )
	AKRCharacterPlayer* GetOwner() const;
	/** Returns the rotation that the character should have, given the one that it has. */
	FRotator GetDesiredRotation( const FRotator& currentRotation ) const;
	/** Adds the missing default items and equips the equipment in the inventory, as the character's settings say. */
	void Internal_RefreshInventoryItems();

	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void PlayEmote( TSubclassOf<UKREmote> emote );
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void ToggleEquipmentHolster();
	/** Makes a hand slot active. */
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void SetSelectedEquipmentIndex( int32 index );
	/** These two press a key of the held equipment, and release it after so many seconds; at once for 0 or less. */
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void EquipmentPrimaryFire( float holdDuration );
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void EquipmentSecondaryFire( float holdDuration );
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void EquipmentReload();
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void EquipmentChangeAmmoType( TSubclassOf<UKRAmmoType> ammoClass );
	/** Moves an equipment from the inventory to a free slot of its kind, or else to the last one. Only where there are several slots can it become active. */
	UFUNCTION( BlueprintCallable, Category = "Cinematic" )
	void EquipItemFromInventory( TSubclassOf<UKREquipmentDescriptor> equipmentDescriptor, bool makeIndexActive );

	/** What the sequence wants the character to do. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Interp, Category = "Cinematic" )
	FRotator mViewRotation = FRotator::ZeroRotator;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Interp, Category = "Cinematic" )
	bool mWantsToSprint = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Interp, Category = "Cinematic" )
	bool mWantsToCrouch = false;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Interp, Category = "Cinematic" )
	bool mWantsToJump = false;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Cinematic" )
	void K2_OnAttachToCharacter();
	UFUNCTION( BlueprintImplementableEvent, Category = "Cinematic" )
	void K2_OnCharacterBegunPlay();
	UFUNCTION( BlueprintImplementableEvent, Category = "Cinematic" )
	void K2_UpdateCinematicDriver( float deltaTime );

private:
	/** Returns what the character holds, or null. */
	AKREquipment* GetHeldEquipment() const;
	void SpawnCinematicPlayerState( AKRCharacterPlayer& character );
	/** Switches the movement component between a player's control and that of this driver. */
	void SetDrivesMovement( bool drives );
	void UpdateDefaultInventoryItems();
	void EquipItemsFromInventory();
	/** Turns the way that the sequence has moved the character since the last frame into movement input. */
	void FollowSequence( AKRCharacterPlayer& character, float deltaTime );
	void PressFire( EDefaultEquipmentAction action, float holdDuration, float& timeLeft );
	void CountDownFire( EDefaultEquipmentAction action, float deltaTime, float& timeLeft );

	/** The seconds until the keys of the held equipment are released; 0 if they are not held. */
	UPROPERTY( Transient )
	float mPrimaryFireTimeLeft = 0.f;

	UPROPERTY( Transient )
	float mSecondaryFireTimeLeft = 0.f;

	/** Where the sequence had placed the character in the last frame. */
	UPROPERTY( Transient )
	FVector mLastActorLocation = FVector::ZeroVector;

	/** Gives the character a name and a colour. Only the server has it. */
	UPROPERTY( Transient )
	TObjectPtr<AKRPlayerState> mCinematicPlayerState;
};
