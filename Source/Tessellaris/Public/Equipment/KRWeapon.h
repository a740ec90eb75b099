#pragma once

#include "Engine/TimerHandle.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRWeaponState.h"
#include "KRWeapon.generated.h"

class UAkAudioEvent;
class UKRAmmoType;
class UKRInventoryComponent;
class USkeletalMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnWeaponStateChanged, EWeaponState, oldState, EWeaponState, newState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnAmmoCycling );

/** What the item of a weapon keeps: its magazine. */
USTRUCT( BlueprintType )
struct FKRWeaponItemState
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Weapon" )
	int32 CurrentAmmoCount = 0;

	UPROPERTY( SaveGame, BlueprintReadOnly, Category = "Weapon" )
	TSubclassOf<UKRAmmoType> CurrentAmmunitionClass;
};

/**
 * Hand equipment that fires ammunition, at the fire rate for as long as primary fire is held.
 *
 * The magazine is an object of the ammunition's class, which performs the shots. The server multicasts when fire begins and ends, and every machine runs
 * the shots from there by itself. Only the server spends ammunition and decides what is hit.
 *
 * The spare ammunition lies in the holder's inventory. A reload takes it from there when its time is over. The player may choose another class of
 * ammunition at any time, but it replaces the old one when the next reload starts.
 */
UCLASS()
class TESSELLARIS_API AKRWeapon : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRWeapon();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnRep_Instigator() override;

	void Equip( AKRCharacterPlayer* character ) override;
	void UnEquip() override;
	/** Returns an empty state for an empty magazine. */
	FKRDynamicStruct SaveToItemState_Implementation() const override;
	void LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) override;
	bool IsEquipmentMontageTagAllowed_Implementation( FName montageTag ) const override;
	void OnCameraModeChanged_Implementation( ECameraMode newCameraMode ) override;
	bool CanPickBestUsableActor_Implementation() const override;

	// --- KRWeapon.cpp: the state ---

	UFUNCTION( BlueprintPure, Category = "Weapon" )
	EWeaponState GetWeaponState() const { return mWeaponState; }
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	bool GetIsFiring() const { return mWeaponState == EWeaponState::EWS_Firing; }
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	bool GetIsReloading() const { return mWeaponState == EWeaponState::EWS_Reloading; }
	/** Returns whether the holder may not sprint while the weapon fires. */
	virtual bool GetBlockSprintWhenFiring() const { return mBlockSprintWhenFiring; }
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	float GetWeaponDamageMultiplier() const { return mWeaponDamageMultiplier; }
	/** Returns the inventory of the player who holds the weapon; null while nobody does. */
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	virtual UKRInventoryComponent* GetOwnersInventoryComponent() const;

	/** Content sets this. Without it, shots have no effects at the muzzle. */
	UPROPERTY( BlueprintReadWrite, Category = "Weapon" )
	TObjectPtr<USkeletalMeshComponent> mWeaponMesh;

	/** Broadcast on every machine, for the states that it sees. */
	UPROPERTY( BlueprintAssignable, Category = "Weapon" )
	FOnWeaponStateChanged mOnWeaponStateChanged;

	// --- KRWeapon_Firing.cpp: shots, dispersion and the effects of firing ---

	/** Returns whether there is a shot in the magazine, and the holder is able to fire it. */
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	bool CanFire() const;
	/** Returns the half angle of the cone of shots, in degrees. Each machine has a value of its own. */
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	float GetWeaponCurrentDispersion() const { return mCurrentDispersion; }
	/** Returns how far the dispersion has gone from its resting value, at 0, to its firing value, at 1. Without a magazine, logs an error. */
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	float GetNormalizedDispersionValue() const;
	/** Gives the seconds between two shots. Returns true, and gives nothing, if there is no magazine. */
	UFUNCTION( BlueprintPure, Category = "Weapon" )
	bool GetFireRate( float& out_fireRate ) const;

	/** Plays the muzzle flash and the sounds of a shot on this machine. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Weapon" )
	void PlayFireEffect( UKRAmmoType* ammo );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_PlayFireEffect( UKRAmmoType* ammo );
	/** Content must override this for a weapon whose sockets are asked for. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Weapon" )
	FVector GetWeaponMeshSocketLocation( FName socket ) const;

	// --- KRWeapon_Magazine.cpp: the choice of ammunition, the magazine, and reloading ---

	UFUNCTION( BlueprintPure, Category = "Ammo" )
	int32 GetCurrentAmmo() const { return mCurrentAmmoCount; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool HasAmmunition() const { return mCurrentAmmoCount > 0; }
	/** Returns the size of a magazine of the loaded class; -1 if there is none. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	int32 GetMagSize() const;
	/** Returns the magazine, or null. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	UKRAmmoType* GetAmmoTypeDescriptor() const { return mCurrentMagazineObject; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	static UKRAmmoType* GetDefaultObjectForAmmoType( TSubclassOf<UKRAmmoType> ammoClass );
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TSubclassOf<UKRAmmoType> GetCurrentAmmunitionClass() const { return mCurrentAmmunitionClass; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TSubclassOf<UKRAmmoType> GetDesiredAmmoClass() const { return mDesiredAmmoClass; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	UAnimSequence* GetBlastrodWeaponIdleAnimationOverride() const;

	/** Chooses the class for the next reload. On a client, also asks the server. Does nothing while nobody holds the weapon. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetDesiredAmmoClass( TSubclassOf<UKRAmmoType> ammoClass );
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Ammo" )
	void Server_SetDesiredAmmoClass( TSubclassOf<UKRAmmoType> ammoClass );
	/** Chooses the next allowed class of which the holder has items. Server only. */
	void CycleDesiredAmmunitionType();
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Ammo" )
	void Server_CycleDesiredAmmunitionType();

	/** Asks the server to reload, unless the weapon is reloading already. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void Reload();
	/** Does nothing if the magazine is full of the desired class, or CanReload returns false. */
	UFUNCTION( Server, Reliable )
	void Server_Reload();
	/** Returns whether the holder has items of the desired class, and no automatic reload is pending. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool CanReload() const;
	/** Returns how many items of a class the holder has. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	int32 GetSpareAmmunition( TSubclassOf<UKRAmmoType> ammoClass ) const;
	/** Returns the remaining seconds of a reload; -1 without one. Server only. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetReloadTimeLeft() const;
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool GetIsAutomaticallyReloading() const { return mAutomaticallyReload; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetAutoReloadDelay() const { return mAutoReloadDelay; }

	/** Broadcast on the holder's machine when he presses and releases the reload key. A held key opens the menu of ammunition. */
	UPROPERTY( BlueprintAssignable, Category = "Ammo" )
	FOnAmmoCycling mOnAmmoCyclingPressed;

	UPROPERTY( BlueprintAssignable, Category = "Ammo" )
	FOnAmmoCycling mOnAmmoCyclingReleased;

	/** The menu of ammunition sets this when the player has used it, so that releasing the key does not reload. */
	UPROPERTY( BlueprintReadWrite, Category = "Ammo" )
	bool mAmmoSwitchUsedRadialMenu = false;

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;
	void AddEquipmentActionBindings() override;

	/** Every change of the state goes through here. */
	void SetWeaponState( EWeaponState newState );
	/** Returns EWS_Standby, or EWS_NeedReload for an empty magazine. */
	EWeaponState GetRestingState() const { return HasAmmunition() ? EWeaponState::EWS_Standby : EWeaponState::EWS_NeedReload; }

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_BeginPrimaryFire();
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_EndPrimaryFire();
	virtual void EndPrimaryFire();
	/** Reloads if the holder has pulled the trigger of an empty weapon. Runs on every machine, but only the holder's asks the server. */
	void ReloadOnEmptyTrigger();
	/** Adds the dispersion of one shot. */
	void ApplyDispersion();
	virtual void UpdateDispersion( float deltaSeconds );
	/** Called when the magazine has fired. */
	UFUNCTION()
	virtual void OnAmmoFired( AActor* spawnedActor ) {}

	/** Takes one shot from the magazine. Server only. */
	void ConsumeAmmunition();
	/** Starts the delay of an automatic reload, if the weapon reloads by itself and needs to. Server only. */
	void TryAutoReload();

	/** Only content answers these three. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Weapon" )
	void OnCurrentAmmoTypeChanged( UKRAmmoType* ammo );
	UFUNCTION( BlueprintImplementableEvent, Category = "Weapon" )
	void PlayFailedToFireEffects();
	UFUNCTION( BlueprintImplementableEvent, Category = "Weapon" )
	void PlayFireReleasedEffects();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void PlayReloadEffects( bool hadAmmoLeft );

	/** Whether primary fire is held. */
	bool mWantsToFire = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_WeaponState )
	EWeaponState mWeaponState = EWeaponState::EWS_Unequipped;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	bool mAutomaticallyReload = false;

	/** The seconds between the last shot and an automatic reload. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	float mAutoReloadDelay = 0.5f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentAmmoCount )
	int32 mCurrentAmmoCount = 0;

	/** In the order in which the player cycles through them. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	TArray<TSubclassOf<UKRAmmoType>> mAllowedAmmoClasses;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRAmmoType> mDesiredAmmoClass;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRAmmoType> mCurrentAmmunitionClass;

	/** Whether the magazine meshes hang from the player's mesh instead of the weapon's. */
	UPROPERTY( EditDefaultsOnly, Category = "Magazine" )
	bool mAttachMagazineToPlayer = false;

	UPROPERTY( EditDefaultsOnly, Category = "Weapon" )
	FName mMuzzleSocketName;

	/** The bones or sockets from which the loaded and the ejected magazine hang. */
	UPROPERTY( EditDefaultsOnly, Category = "Magazine" )
	FName mCurrentMagazineBoneName;

	UPROPERTY( EditDefaultsOnly, Category = "Magazine" )
	FName mEjectMagazineBoneName;

	/** These two exist while the weapon is equipped. */
	UPROPERTY( Transient )
	TObjectPtr<USkeletalMeshComponent> mCurrentMagazineMesh;

	UPROPERTY( Transient )
	TObjectPtr<USkeletalMeshComponent> mEjectMagazineMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Dispersion" )
	float mDispersionOnNoMagazine = 5.f;

	/** Multiplies the damage of all ammunition. */
	UPROPERTY( EditDefaultsOnly, Category = "Weapon" )
	float mWeaponDamageMultiplier = 1.f;

	/** Whether the dispersion only recovers while the weapon does not fire. */
	UPROPERTY( EditDefaultsOnly, Category = "Dispersion" )
	bool mFiringBlocksDispersionReduction = false;

	UPROPERTY( Transient )
	float mCurrentDispersion = 0.f;

	/** The seconds of a reload. The magazine may multiply them. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	float mReloadTime = 1.5f;

	UPROPERTY( EditDefaultsOnly, Category = "Weapon" )
	TObjectPtr<UAkAudioEvent> mReloadSound;

	UPROPERTY( Transient, ReplicatedUsing=OnRep_CurrentMagazineObject )
	TObjectPtr<UKRAmmoType> mCurrentMagazineObject;

	UPROPERTY( EditDefaultsOnly, Category = "Weapon" )
	bool mBlockSprintWhenFiring = true;

private:
	UFUNCTION()
	void OnRep_WeaponState( EWeaponState oldState );
	UFUNCTION()
	void OnRep_CurrentAmmoCount() {}
	/** Ties the new magazine to the weapon and lets the old one go. The server calls this too. */
	UFUNCTION()
	void OnRep_CurrentMagazineObject( UKRAmmoType* oldMagazine );

	/** Fires one shot, and starts the time until the next one. */
	void FireAmmunition();
	/** Points the magazine along the view, within the dispersion. */
	void AimMagazine();
	void TriggerRefireTimer();
	void RefireCheckTimer();
	/** Returns the seconds between two shots of the magazine. */
	float GetShotInterval() const;

	/** Chooses the ammunition of a weapon that has just been equipped. Server only. */
	void ChooseAmmunitionOnEquip();
	/** Creates the magazine for the loaded class. Returns false if that failed. Server only. */
	bool InitializeMagazineObject();
	void Input_Reload( const FInputActionValue& actionValue );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_Reload();
	/** Makes the desired class the loaded one, and hands the rest of the old magazine back to the holder. */
	void SwitchAmmunition();
	/** Fills the magazine at the end of a reload. */
	void ActualReload();
	/** Returns how many items a full magazine takes. Once in a thousand reloads, that is more than usual. */
	int32 DrawMagazineSize( int32 spareAmmo ) const;

	void CreateMagazineMesh( TObjectPtr<USkeletalMeshComponent>& mesh );
	void UpdateMagazineMeshAttachment();
	/** Gives a mesh the looks of a kind of magazine. Does nothing unless both are at hand. */
	void SetMagazineMeshMaterials( USkeletalMeshComponent* mesh, const UKRAmmoType* ammo );
	void ShowEjectedMagazine();
	/** Hides the ejected magazine, and shows the loaded one unless it is empty. */
	void ShowLoadedMagazine();

	FTimerHandle mRefireTimerHandle;
	FTimerHandle mReloadTimerHandle;
	FTimerHandle mAutoReloadTimerHandle;
};
