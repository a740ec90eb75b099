#pragma once

#include "Equipment/KREquipment.h"
#include "KRHookshot.generated.h"

class UAkComponent;
class UKRCharacterMovementComponent;

/** Hand equipment that pulls its holder towards a hook. The holder's machine fires and releases the hook, and the server pulls. */
UCLASS()
class TESSELLARIS_API AKRHookshot : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRHookshot();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	/** Releases the hook, also on the server, where the holder's own release may still be on its way or never come. */
	void DisableEquipment() override;

	/** Hooks onto what the holder aims at, for the cost of a use. If that is nothing or too far away, or he cannot pay, the present hook is released. */
	UFUNCTION( BlueprintCallable, Category = "Hookshot" )
	void OnPrimaryFirePressed();
	/** Releases the hook. */
	UFUNCTION( BlueprintCallable, Category = "Hookshot" )
	void OnSecondaryFirePressed() { WireDetach(); }
	UFUNCTION( BlueprintCallable, Category = "Hookshot" )
	void WireDetach();

	/** These attach the sound source to the holder, whose movement it then follows, and back to the hookshot. */
	UFUNCTION( BlueprintCallable, Category = "Hookshot" )
	void MoveAudioSourceInFrontOfPlayer();
	UFUNCTION( BlueprintCallable, Category = "Hookshot" )
	void RestoreAudioSourceToOriginalLocation();

	UPROPERTY( EditDefaultsOnly, Category = "Hookshot" )
	float mMaxHookDistance = 0.f;

	/** The acceleration towards the hook. */
	UPROPERTY( EditDefaultsOnly, Category = "Hookshot" )
	float mAccelRate = 0.f;

	/** The additional acceleration while the holder moves straight away from the hook. */
	UPROPERTY( EditDefaultsOnly, Category = "Hookshot" )
	float mBrakeAccelRate = 0.f;

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;
	void AddEquipmentActionBindings() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Hookshot" )
	void OnFire( bool attachedToSomething, FHitResult hitResult );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hookshot" )
	void OnWireDetach();
	/** Called on the server when the holder lands. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Hookshot" )
	void OwnerLanded( const FHitResult& hit );

	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Hookshot" )
	TObjectPtr<UAkComponent> mHookshotAudio;

private:
	void SetHook( const FVector& location );

	/** The movement component of the local holder, or null. */
	TWeakObjectPtr<UKRCharacterMovementComponent> mCachedMovementComponent;
	/** Whether this machine has set a hook. The location itself is only known to the server's movement component. */
	bool mIsHooked = false;
	float mAudioDistance = 0.f;
};
