#pragma once

#include "Engine/HitResult.h"
#include "Equipment/KREquipment.h"
#include "KREquipmentStunSpear.generated.h"

class UKRDamageType;
class UKRNoise;
class USphereComponent;

/**
 * A spear that swings twice in quick succession, and then needs a moment.
 *
 * The holder's machine decides when he swings and what he hits, and shows it at once. The server keeps timings of its own, and allows for the delay of the
 * line when it checks the swings and the hits.
 */
UCLASS()
class TESSELLARIS_API AKREquipmentStunSpear : public AKREquipment
{
	GENERATED_BODY()

public:
	AKREquipmentStunSpear();

	/** Starts a swing, if it is time for one. Runs on the holder's machine. */
	void Local_SwingWeapon();
	/** Hits what is in reach. Content calls this on the holder's machine, when the swing gets there. */
	UFUNCTION( BlueprintCallable, Category = "Stun Spear" )
	void Local_Attack();
	/** Does nothing by itself. */
	UFUNCTION( BlueprintCallable, Category = "Stun Spear" )
	void DoAttack() {}

	UFUNCTION( Server, Reliable )
	void Server_ProcessPlayerSwing( bool isSecondSwing );
	UFUNCTION( Server, Reliable )
	void Server_ProcessAttack( const TArray<FHitResult>& hits );

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** Only content answers these two. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Stun Spear" )
	void PlayStunEffects( bool isSecondSwing );
	UFUNCTION( BlueprintImplementableEvent, Category = "Stun Spear" )
	void PlayHitEffects( const TArray<FHitResult>& hits );

	/** Content sets this. */
	UPROPERTY( BlueprintReadWrite, Category = "Stun Spear" )
	TObjectPtr<USphereComponent> mCollisionComp;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Stun Spear" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypes;

	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	TSubclassOf<UKRNoise> mAttackNoise;

	/** The second swing may start between these two times after the first, in seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	float mSecondSwingMinDelay = 0.3f;

	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	float mSecondSwingMaxDelay = 0.7f;

	/** The seconds after a second swing in which no new one starts. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	float mSecondSwingUseCoolDown = 0.7f;

	/** The reach in centimetres, from the holder's eyes. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	float mAttackDistance = 100.f;

	UPROPERTY( EditDefaultsOnly, Category = "Stun Spear" )
	float mAttackSweepRadius = 10.f;

private:
	/** Both skip the holder's machine, which has played the effects already. */
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlaySwingEffects( bool isSecondSwing );
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlayHitEffects( const TArray<FHitResult>& hits );
	void PlayHitEffectsInternal( const TArray<FHitResult>& hits );

	/** Notes the time of a swing. A first one allows two attacks. */
	void StartSwing( bool isSecondSwing );
	/** Returns the reason why the server refuses a swing; null if it accepts it. */
	const TCHAR* FindSwingRefusal( bool isSecondSwing ) const;
	/** Returns whether the server believes that the spear can have hit this from the holder's eyes. */
	bool IsHitInReach( const FHitResult& hit, const FVector& viewLocation ) const;
	float GetTimeSeconds() const;

	/** World times. The holder's machine and the server each have their own. */
	float mLastFirstSwingTime = 0.f;
	float mLastSecondSwingTime = 0.f;
	int32 mNumAttacksLeft = 0;
};
