#pragma once

#include "Misc/Guid.h"
#include "Misc/NetworkGuid.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "UObject/Object.h"
#include "KRActorRepresentation.generated.h"

class AActor;
class APlayerController;
class FProperty;
class UKRHighlightedMarker;
class UMaterialInstanceDynamic;

/**
 * The representation through which the map and the compass know of an actor, even on a client for which the actor is not relevant.
 *
 * Its outer is the AKRActorRepresentationManager that made it. A representation is no replicated subobject: FKRActorRepresentationReplicator sends the
 * properties that are marked as replicated, those of subclasses included. A representation without an actor exists only on the machine that made it.
 */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRActorRepresentation : public UObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSupportedForNetworking() const override { return true; }
	/** A replicated representation is named after its identifier on all machines, so remote calls can refer to it. */
	bool IsNameStableForNetworking() const override { return mRepresentationID.IsValid() || Super::IsNameStableForNetworking(); }

	// Life cycle

	/** Binds the representation to an actor and copies the actor's answers. The manager calls this once, right after it has created the representation. */
	virtual void SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan = 0.f );
	/** Makes the representation remove itself after lifeSpan seconds. Does nothing for a life span of 0 or less. */
	virtual void TrySetupDestroyTimer( float lifeSpan );
	/** Asks the world's manager to remove the representation from this machine. */
	virtual void RemoveActorRepresentation();

	// What the map and the compass show

	/** Returns the actor's own location where the actor is at hand. Otherwise a moving representation glides to the location that it received last. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual FVector GetActorLocation() const;
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual FRotator GetActorRotation() const { return mActorRotation; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual UTexture2D* GetRepresentationTexture() const { return mRepresentationTexture; }
	/** Returns the material of the compass entry, or null for the default one. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual UMaterialInterface* GetRepresentationCompassMaterial() const { return mRepresentationCompassMaterial; }
	/** Sets the parameters of the compass entry's material. */
	virtual void UpdateRepresentationCompassMaterial( UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const;
	/** Returns the vertical offset of the compass entry, in icon heights. */
	virtual float GetCompassHeightAlignment() const { return 0.f; }
	/** Returns whether the compass must call CalculateCompassRepresentationScale in every frame. */
	virtual bool NeedsDynamicCompassRepresentationScale() const { return false; }
	virtual float CalculateCompassRepresentationScale( APlayerController* ownerPlayerController, float distanceToPlayer ) const { return 1.f; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual FText GetRepresentationText() const { return mRepresentationText; }
	/** Returns whether the compass must call GetDynamicCompassRepresentationText in every frame in which it shows the name. */
	virtual bool NeedsDynamicCompassRepresentationText() const { return false; }
	/** Returns whether the entry stays at the edge of the compass when the player looks away from it. */
	virtual bool IsImportantCompassRepresentation() const { return false; }
	virtual FText GetDynamicCompassRepresentationText( APlayerController* ownerPlayerController, float distanceToPlayer ) const
	{
		return GetRepresentationText();
	}
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual FLinearColor GetRepresentationColor() const { return mRepresentationColor; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual ERepresentationType GetRepresentationType() const { return mRepresentationType; }
	/** Returns false for a pawn that is controlled on this machine, whatever the actor says. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual bool GetShouldShowInCompass() const { return mShouldShowInCompass && !mIsLocallyControlledPawn; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual bool GetShouldShowOnMap() const { return mShouldShowOnMap; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual EFogOfWarRevealType GetFogOfWarRevealType() const { return mFogOfWarRevealType; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual float GetFogOfWarRevealRadius() const { return mFogOfWarRevealRadius; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual ECompassViewDistance GetCompassViewDistance() const { return mCompassViewDistance; }
	/** Returns whether the icon grows and shrinks with the map's zoom. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual bool GetScaleWithMap() const { return mRepresentationType == ERepresentationType::RT_Stamp; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual float GetScaleOnMap() const { return 1.f; }

	// Highlights

	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual bool CanBeHighlighted() const { return mIsStatic && GetRealActor(); }
	/** Makes this representation the highlight of the world's first player, or clears that player's highlight. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual void SetHighlighted( bool highlighted );
	virtual bool IsHighlighted() const;
	/** Returns whether any player has highlighted the representation. The two outputs are only written if so. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	virtual bool IsHighlighted( FLinearColor& out_highlightColor, bool& out_highlightedByLocalPlayer ) const;
	/** Creates the object by which a save remembers that this representation is highlighted. */
	virtual UKRHighlightedMarker* CreateHighlightedMarker( UObject* outer );

	// The animated effect behind the compass entry

	/** Returns null for a representation without an effect. */
	virtual UMaterialInterface* GetRepresentationCompassEffectMaterial() const { return nullptr; }
	virtual FVector2f GetRepresentationCompassEffectSize() const;
	/** Animates the effect, which has run for totalTime seconds. Returns whether it is still running. */
	virtual bool UpdateRepresentationCompassEffectMaterial(
		UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController, float distanceToPlayer, float totalTime )
	{
		return true;
	}

	// Receiving, on a client

	/** Called before the replicated properties are read. */
	virtual void PreRepresentationReplication();
	/** Called for a reference whose object the client does not have. The path lists the properties that are being read, innermost first. */
	virtual void NotifyRepresentationUnmappedObjectReference( const TArray<FProperty*>& path, const FNetworkGUID& guid );
	/** Called after the replicated properties were read. Broadcasts the show flags that have changed. */
	virtual void PostRepresentationReplication();

	// Refreshing

	/** Copies the actor's answers. With notify, broadcasts the show flags that have changed. */
	virtual void UpdateActorRepresentationFromInterface( IKRActorRepresentationInterface* source, bool notify );
	/** Copies the actor's answers, unless the representation was received from the server, and broadcasts the update. */
	virtual void UpdateActorRepresentation();
	/** Copies the actor's location and rotation, unless the representation was received from the server. */
	virtual void UpdateActorLocationAndRotation();
	virtual void UpdateActorLocationAndRotationFromReplication( const FVector& location, const FRotator& rotation );

	/** Returns the represented actor. On a client it is null for as long as the actor is not relevant there. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	AActor* GetRealActor() const;
	/** Returns whether the representation stands for the actor. A client that does not have the representation's actor compares the network identifiers. */
	bool IsSameRealActor( const AActor* actor, const FNetworkGUID& actorGuid ) const;
	/** Returns the manager that the representation was made for, which is its outer. */
	AKRActorRepresentationManager* GetActorRepresentationManager() const;

	UFUNCTION( BlueprintPure, Category = "Representation" )
	bool IsActorStatic() const { return mIsStatic; }
	/** Returns whether the representation was made for this machine only. */
	bool IsLocal() const { return mIsLocal; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	bool IsHidden() const { return mIsHidden; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	void SetHidden( bool isHidden ) { mIsHidden = isHidden; }
	void SetIsOnClient( bool isOnClient ) { mIsOnClient = isOnClient; }
	/** Returns the identifier that server and clients share. It is zero for a representation that is not replicated. */
	const FGuid& GetRepresentationID() const { return mRepresentationID; }
	void SetRepresentationID( const FGuid& representationID ) { mRepresentationID = representationID; }
	uint64 GetReplicationVersion() const { return mReplicationVersion; }
	/** Changes the compass view distance on this machine only. */
	void SetLocalCompassViewDistance( ECompassViewDistance compassViewDistance ) { mCompassViewDistance = compassViewDistance; }

protected:
	/** Returns the location between the last two that were received. Only moving representations of a client need it. */
	FVector GetReceivedLocation() const;
	/** Returns the name of the compass material's parameter that takes the icon's colour. */
	FName GetIconColorParameter() const;
	/** Fills the pattern's one argument with the distance, rounded up to whole metres. */
	static FText FormatDistance( const FText& pattern, float distance );

	/** A local representation has no identifier and is never sent. */
	bool mIsLocal = false;

	/** Whether a client created the representation from what the server sent. */
	bool mIsOnClient = false;

	/** Read it through GetRealActor, which resolves it on a client. */
	UPROPERTY( Replicated )
	TObjectPtr<AActor> mRealActor;

	/** The location that was last copied from the actor, or received. */
	UPROPERTY( Replicated )
	FVector mActorLocation = FVector::ZeroVector;

	/** The location of a local representation without an actor. */
	FVector mFixedLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FRotator mActorRotation = FRotator::ZeroRotator;

	/** A static representation gets no position updates. */
	UPROPERTY( Replicated )
	bool mIsStatic = false;

	UPROPERTY( Replicated )
	TObjectPtr<UTexture2D> mRepresentationTexture;

	UPROPERTY( Replicated )
	TObjectPtr<UMaterialInterface> mRepresentationCompassMaterial;

	UPROPERTY( Replicated )
	FText mRepresentationText;

	UPROPERTY( Replicated )
	FLinearColor mRepresentationColor = FLinearColor::Transparent;

	UPROPERTY( Replicated )
	ERepresentationType mRepresentationType = ERepresentationType::RT_Default;

	UPROPERTY( Replicated )
	EFogOfWarRevealType mFogOfWarRevealType = EFogOfWarRevealType::FOWRT_None;

	UPROPERTY( Replicated )
	float mFogOfWarRevealRadius = 0.f;

	UPROPERTY( Replicated )
	bool mShouldShowInCompass = false;

	UPROPERTY( Replicated )
	bool mShouldShowOnMap = false;

	UPROPERTY( Replicated )
	bool mIsHidden = false;

	UPROPERTY( Replicated )
	ECompassViewDistance mCompassViewDistance = ECompassViewDistance::CVD_Off;

	/** If set, the compass material's primary colour is its background, and the icon's colour goes to the secondary one. */
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	bool mBackgroundIsPrimaryColor = true;

	/** Whether a client that has the actor reads the location straight from it. */
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	bool mAllowRealActorLocationOnClient = true;

private:
	friend class AKRActorRepresentationManager;
	friend struct FKRActorRepresentationReplicator;

	/** Returns the real actor's interface, or null if the actor is gone or does not implement it. */
	IKRActorRepresentationInterface* GetSource() const;
	void UpdateIsLocallyControlledPawn();
	void MoveTo( const FVector& location, const FRotator& rotation );
	/** Starts the glide from a location to mActorLocation. */
	void GlideFrom( const FVector& location );
	void CacheShowFlags();
	void BroadcastChangedShowFlags();

	bool mIsLocallyControlledPawn = false;

	FGuid mRepresentationID;

	/** The manager raises this whenever the representation must be sent again. */
	uint64 mReplicationVersion = 0;

	/** The network identifier by which a client finds the real actor. It is kept once the actor is found, because the actor may leave and come back. */
	FNetworkGUID mPendingRealActorGUID;

	/** The show flags as they were before the update that is being applied. */
	bool mCachedShouldShowInCompass = false;
	bool mCachedShouldShowOnMap = false;

	/** The world time at which mActorLocation last changed. */
	float mLastLocationUpdateTime = 0.f;

	/** Where the glide to mActorLocation starts. It is unset while the representation has known only one location. */
	TOptional<FVector> mPreviousActorLocation;
};
