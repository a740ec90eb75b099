#pragma once

#include "Components/ActorComponent.h"
#include "DamageTypes/KRDamageModifier.h"
#include "Save/KRSaveInterface.h"
#include "KRHealthComponent.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_FiveParams(
	FTakeAnyDamageDelegate, AActor*, damagedActor, float, damageAmount, const UDamageType*, damageType, AController*, instigatedBy, AActor*, damageCauser );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_NineParams( FTakePointDamageDelegate, AActor*, damagedActor, float, damage, AController*, instigatedBy, FVector, hitLocation,
	UPrimitiveComponent*, hitComponent, FName, boneName, FVector, shotFromDirection, const UDamageType*, damageType, AActor*, damageCauser );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_SevenParams( FTakeRadialDamageDelegate, AActor*, damagedActor, float, damage, const UDamageType*, damageType, FVector,
	hitLocation, const FHitResult&, hitInfo, AController*, instigatedBy, AActor*, damageCauser );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FDeathDelegate, AActor*, deadActor );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FHealDelegate, float, amount );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FHealthChangedDelegate, float, newHealth );
DECLARE_DYNAMIC_DELEGATE_RetVal_FiveParams( float, FAdjustDamageDelegate, AActor*, damagedActor, float, damageAmount, const UDamageType*, damageType,
	AController*, instigatedBy, AActor*, damageCauser );

/**
 * Holds the health of an actor. On the server, it turns the owner's damage events into lost health and death; on every machine, it broadcasts
 * damage, healing, changes of health and death.
 *
 * The functions that heal, kill and reset do not check for authority: their callers run on the server.
 */
UCLASS( ClassGroup = ( Custom ), config = Engine, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRHealthComponent : public UActorComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** Fills the health. This runs on the template in content, from which every spawned component copies it. */
	void PostLoad() override;
	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "Health" )
	float GetCurrentHealth() const { return mCurrentHealth; }
	UFUNCTION( BlueprintPure, Category = "Health" )
	float GetMaxHealth() const { return mMaxHealth; }
	UFUNCTION( BlueprintPure, Category = "Health" )
	bool IsDead() const { return mIsDead; }

	/** Sets the maximum, and lowers the health to it. Does nothing while dead, and refuses a maximum that is not above 0 with a warning. */
	void SetMaxHealth( float newMaxHealth );

	/** Raises the health, at most to the maximum. It does not revive. With notifyClient, a living component broadcasts OnHealDelegate everywhere. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void Heal( float healAmount, bool notifyClient = true );

	/** Takes all health, and dies. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void Kill();
	/** Dies without losing health. Does nothing if already dead. */
	void Died();

	/** Revives with full health. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void ResetHealth();
	/** Revives with the share of the maximum that mRespawnHealthFactor gives. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void ResetHealthFromDeath();

	// --- Damage. The first three functions are bound to the owner's damage events ---

	/** Lowers the health by what the listeners and then the modifiers leave of the amount. Does nothing on a client. */
	UFUNCTION()
	virtual void TakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	/** These two only tell all machines of the hit, whatever TakeDamage then makes of it. */
	UFUNCTION()
	virtual void TakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
		FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser );
	UFUNCTION()
	virtual void TakeRadialDamage( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation, const FHitResult& hitInfo,
		AController* instigatedBy, AActor* damageCauser );

	/** Passes an amount through the listeners, from the last added to the first, and returns the result without applying it. */
	float AdjustDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	/** Adds a listener, unless it is there already. Listeners may add and remove listeners while they run; one that is added waits for the next hit. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void AddAdjustDamageListener( const FAdjustDamageDelegate& adjustDamage ) { mOnAdjustDamage.AddUnique( adjustDamage ); }
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void RemoveAdjustDamageListener( const FAdjustDamageDelegate& adjustDamage ) { mOnAdjustDamage.Remove( adjustDamage ); }

	/** Adds a modifier, even if an equal one is there. Modifiers apply in the order in which they were added. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void AddDamageModifier( const FDamageModifier& damageMod ) { mDamageTypeModifiers.Add( damageMod ); }
	/** Removes the modifiers of a class. A null class removes those without a class, or none with includeSubClasses. */
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void RemoveDamageModifiersOfType( TSubclassOf<UKRDamageType> dmgType, bool includeSubClasses );
	UFUNCTION( BlueprintCallable, Category = "Health" )
	void RemoveDamageModifiersAppliedFromObject( UObject* applyingObject );
	UFUNCTION( BlueprintPure, Category = "Health" )
	TArray<FDamageModifier> GetDamageModifiers() const { return mDamageTypeModifiers; }

	/** Broadcast on every machine with the health that a hit has cost, unless the hit killed. */
	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FTakeAnyDamageDelegate OnTakeAnyDamageDelegate;

	/** These two are broadcast on every machine with the damage that the owner received, before listeners and modifiers. */
	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FTakePointDamageDelegate OnTakePointDamageDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FTakeRadialDamageDelegate OnTakeRadialDamageDelegate;

	/** Broadcast once on every machine when the owner dies, or when it begins play dead. */
	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FDeathDelegate DeathDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FHealDelegate OnHealDelegate;

	/** Broadcast whenever the health has been set on this machine. */
	UPROPERTY( BlueprintAssignable, Category = "Health" )
	FHealthChangedDelegate OnHealthChangedDelegate;

protected:
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_TakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_TakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
		FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_TakeRadialDamage( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation, const FHitResult& hitInfo,
		AController* instigatedBy, AActor* damageCauser );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_Heal( float amount );

	UFUNCTION()
	void OnRep_CurrentHealth();
	UFUNCTION()
	void OnRep_IsDead();

private:
	void SetCurrentHealth( float newHealth );

	/** This is no property, so that a new component does not copy the listeners of its template. */
	TArray<FAdjustDamageDelegate> mOnAdjustDamage;

	UPROPERTY( EditAnywhere, Category = "Health" )
	TArray<FDamageModifier> mDamageTypeModifiers;

	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Health" )
	float mMaxHealth = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_CurrentHealth )
	float mCurrentHealth = 0.f;

	/** The share of the maximum health that ResetHealthFromDeath gives back. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Replicated, Category = "Health" )
	float mRespawnHealthFactor = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_IsDead )
	bool mIsDead = false;
};
