#pragma once

#include "Creature/KRCreatureActionAnimated.h"
#include "KRCreatureActionAmmoAttack.generated.h"

class UKRAmmoType;

/** The creature plays the montage, and shoots at its target with each of the montage's notifies. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionAmmoAttack : public UKRCreatureActionAnimated
{
	GENERATED_BODY()

public:
	UKRCreatureActionAmmoAttack();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Fails without an ammunition class. */
	bool InitializeAction( AController* controller, APawn* pawn ) override;
	void PerformAction_Implementation() override;

protected:
	void InternalActionCleanup( bool success ) override;
	void OnAnimNotify_Implementation( const UKRAnimNotify* notify ) override;

	virtual void FireProjectile();
	/** Called on the server after a shot. Only projectile ammunition passes an actor. */
	UFUNCTION()
	virtual void OnProjectileFired( AActor* spawnedProjectile ) {}

	UPROPERTY( EditAnywhere, Category = "Ammo" )
	TSubclassOf<UKRAmmoType> mAmmoType;

	/** Whether the creature aims ahead of a target that moves. Only works with projectiles. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	bool mPredictTargetLocation = false;

	/** Scales how far ahead it aims. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mPredictionDistanceMultiplier = 1.f;

	/** Scales the dispersion of the ammunition. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mFiringDispersionMultiplier = 1.f;

	/** The socket of the creature's mesh that the shot comes from; None for the creature's location. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FName mProjectileFiringSocketName;

	/** Moves the start of the shot, in the creature's frame. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FVector mLocalFiringOffsetLocation = FVector::ZeroVector;

	/** Turns the direction of the shot, in the frame of that direction. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FRotator mLaunchAngleOffset = FRotator::ZeroRotator;

	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FLinearColor mProjectileColor = FLinearColor::White;

	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mProjectileScale = 1.f;

	/** What fires the shots. It only exists on the server, because actions are not registered for replication. */
	UPROPERTY( Transient, Replicated )
	TObjectPtr<UKRAmmoType> mMagazineObject;

private:
	FVector GetAimLocation( const FVector& muzzle ) const;
	/** Returns the speed of the projectiles in units per second; 0 if the ammunition has none. */
	float GetProjectileSpeed() const;
};
