#pragma once

#include "Creature/KRCreatureActionCharge.h"
#include "Math/Interval.h"
#include "KRCreatureActionProjectileCharge.generated.h"

class UKRAmmoType;

/** A charge during which the creature shoots in random directions. */
UCLASS()
class TESSELLARIS_API UKRCreatureActionProjectileCharge : public UKRCreatureActionCharge
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Fails without an ammunition class. */
	bool InitializeAction( AController* controller, APawn* pawn ) override;
	void CleanupAction_Implementation( bool success ) override;

protected:
	void InternalActionCleanup( bool success ) override;
	void BeginCharge_Implementation() override;
	void EndCharge_Implementation() override;

	/** Called on the server for each shot of the charge. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void FireActiveChargeProjectile();
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void FireProjectile();

	UPROPERTY( EditAnywhere, Category = "Ammo" )
	TSubclassOf<UKRAmmoType> mAmmoType;

	/** Each shot comes from a random one of these sockets of the creature's mesh. Without any, it comes from the creature's location. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	TArray<FName> mProjectileFiringSocketNames;

	/** Moves the start of the shots, in the creature's frame. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FVector mLocalFiringOffsetLocation = FVector::ZeroVector;

	/** The start of each shot is moved by up to this distance in a random direction. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mProjectileSpawnLocationOffsetRadius = 0.f;

	/** The range of the pitch in the creature's frame, in degrees. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	FFloatInterval mProjectileVerticalAngle = FFloatInterval( 0.f, 0.f );

	/** The yaw lies within a quarter of this to both sides, in degrees. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mProjectileSpreadAngle = 0.f;

	/** The seconds between two shots; 0 for no shots. */
	UPROPERTY( EditAnywhere, Category = "Ammo" )
	float mActiveChargeFiringRate = 0.f;

	/** What fires the shots. It only exists on the server, because actions are not registered for replication. */
	UPROPERTY( Transient, Replicated )
	TObjectPtr<UKRAmmoType> mMagazineObject;

	FTimerHandle mActiveChargeFiringTimerHandle;

private:
	void StartActiveChargeProjectiles();
	void StopActiveChargeProjectiles();
	FVector DrawMuzzleLocation() const;
	FVector DrawShotDirection() const;
};
