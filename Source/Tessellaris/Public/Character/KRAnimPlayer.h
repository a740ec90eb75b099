#pragma once

#include "Character/KRCharacterAnimInstance.h"
#include "Equipment/KREquipmentAnimation.h"
#include "KRAnimPlayer.generated.h"

class AKRCharacterPlayer;
class UAnimSequence;

/** Animates the body of a player, and is the base class of what animates his arms. It adds the values that depend on his equipment. */
UCLASS()
class TESSELLARIS_API UKRAnimPlayer : public UKRCharacterAnimInstance
{
	GENERATED_BODY()

public:
	void NativeUpdateAnimation( float deltaSeconds ) override;
	void NativeUninitializeAnimation() override;
	/** Leaves out the belt that the character stands on, where the player controls it. */
	FVector GetCharacterVelocity_Implementation() const override;

	/** Lets content clean up. Only called for a player in a game world. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Animation" )
	void BlueprintUninitializeAnimation();

	/** These two take the values over from what the hands and the back show. */
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void CacheArmSlotData();
	UFUNCTION( BlueprintCallable, Category = "Equipment" )
	void CacheBackSlotData();

	/** Whether the instance animates the arms of first person. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Player" )
	bool mIsFirstPerson = false;

	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	TObjectPtr<AKRCharacterPlayer> mCharacter;

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	EArmEquipment mArmSlotType = EArmEquipment::AE_None;

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	EBackEquipment mBacklotType = EBackEquipment::BE_None;

	/** Whether nobody controls the body. Only third person has this. */
	UPROPERTY( BlueprintReadOnly, Category = "Player" )
	bool mIsIdling = false;

	/** The pose that the loaded ammunition asks for, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	TObjectPtr<UAnimSequence> mDeroruroWeaponIdlePoseOverride;
};
