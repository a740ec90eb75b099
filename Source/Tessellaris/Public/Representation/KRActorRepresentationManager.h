#pragma once

#include "KRSubsystem.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationReplicator.h"
#include "UObject/ObjectKey.h"
#include "KRActorRepresentationManager.generated.h"

class AKRResourceNodeBase;
class APawn;
class UNetConnection;
class UKRResourceNodeRepresentation;
class UPackageMap;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnActorRepresentationEvent, UKRActorRepresentation*, representation );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnActorRepresentationShowChanged, UKRActorRepresentation*, representation, bool, shouldShow );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnActorRepresentationTypeFiltered, ERepresentationType, type, bool, visible );

/**
 * Owns the representations of all that the map and the compass show, and sends the server's representations to every client.
 *
 * The representations are not saved: actors add theirs again when they begin play. Game thread only.
 */
UCLASS( config=Engine )
class TESSELLARIS_API AKRActorRepresentationManager : public AKRSubsystem
{
	GENERATED_BODY()

public:
	static AKRActorRepresentationManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRActorRepresentationManager* Get( const UObject* worldContext );

	AKRActorRepresentationManager();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// Creating. A class that is null or no representation class stands for UKRActorRepresentation.

	/** Creates the representation of an actor, which must implement IKRActorRepresentationInterface. Returns null if the actor has a representation already. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	UKRActorRepresentation* CreateAndAddNewRepresentation(
		AActor* realActor, bool isLocal = false, TSubclassOf<UKRActorRepresentation> representationClass = nullptr );
	/** Creates a local representation at a fixed location, without adding it. It removes itself after lifeSpan seconds, unless that is 0. */
	UKRActorRepresentation* CreateNewRepresentationNoActor( FVector location, UTexture2D* compassTexture, FLinearColor compassColor, float lifeSpan,
		bool shouldShowInCompass, bool shouldShowOnMap, ERepresentationType representationType,
		TSubclassOf<UKRActorRepresentation> representationClass = nullptr );
	/** Like CreateNewRepresentationNoActor, but also adds the representation. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	UKRActorRepresentation* CreateAndAddNewRepresentationNoActor( FVector location, UTexture2D* compassTexture, FLinearColor compassColor, float lifeSpan,
		bool shouldShowInCompass, bool shouldShowOnMap, ERepresentationType representationType,
		TSubclassOf<UKRActorRepresentation> representationClass = nullptr );
	/** Adds a representation that the caller has created inside the manager and set up. */
	void AddRepresentation( UKRActorRepresentation* representation );
	/** Gives a representation a new identifier, names it after that, and starts to send it. Server only. */
	void AddReplicatedRepresentation( UKRActorRepresentation* representation );
	/** Creates a client's copy of a representation, without adding it to mAllRepresentations. Returns null if the class does not fit. */
	UKRActorRepresentation* CreateReplicatedRepresentation( UClass* representationClass, const FGuid& representationID );

	// Refreshing

	/** Refreshes the actor's representation. Returns false if it has none. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	bool UpdateRepresentationOfActor( AActor* realActor );
	/** Refreshes a representation. Returns false if it was not added. */
	bool UpdateRepresentation( UKRActorRepresentation* representation );
	/** Has a representation sent again, without refreshing it. */
	void UpdateReplicatedRepresentation( UKRActorRepresentation* representation );

	// Removing

	/** Removes the actor's representation; on the server, the clients' copies go too. Returns false if it has none. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Representation" )
	bool RemoveRepresentationOfActor( AActor* realActor );
	/** Removes a representation from this machine's map and compass. It stays in the replicated list. */
	void RemoveRepresentation( UKRActorRepresentation* representation );
	/** Removes a representation from the replicated list only. */
	void RemoveReplicatedRepresentation( UKRActorRepresentation* representation );

	// Finding

	UFUNCTION( BlueprintCallable, Category = "Representation" )
	UKRActorRepresentation* FindActorRepresentation( AActor* realActor ) const;
	UKRResourceNodeRepresentation* FindResourceNodeRepresentation( const AKRResourceNodeBase* resourceNode ) const;
	/** Returns the representation in the replicated list that has the identifier, or null. */
	UKRActorRepresentation* FindReplicatedRepresentation( const FGuid& representationID ) const
	{
		return mReplicatedRepresentationMap.FindRef( representationID );
	}
	/** Returns whether the representation is in the replicated list. */
	bool IsReplicatedRepresentation( const UKRActorRepresentation* representation ) const
	{
		return representation && FindReplicatedRepresentation( representation->GetRepresentationID() ) == representation;
	}
	/** Returns whether a representation has reached the client, as far as the server knows. */
	bool HasClientReceived( const UKRActorRepresentation* representation, UNetConnection* connection ) const;
	/** Returns the identifier under which the server has sent the actor. It is invalid anywhere but on a client. */
	FNetworkGUID FindNetworkGUIDForActor( const AActor* actor ) const;
	/** Returns the actor that the server has sent under the identifier, or null if this client does not have it now. */
	AActor* FindActorForNetworkGUID( const FNetworkGUID& guid ) const;
	/** Appends all representations, in the order in which they were added. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	void GetAllActorRepresentations( TArray<UKRActorRepresentation*>& out_representations ) const;
	const TArray<TObjectPtr<UKRActorRepresentation>>& GetAllRepresentations() const { return mAllRepresentations; }
	AActor* GetRealActorFromActorRepresentation( const UKRActorRepresentation* representation ) const
	{
		return representation ? representation->GetRealActor() : nullptr;
	}

	// Filters, which each player state stores. For a pawn without one, the setters do nothing and the getters return true, for "shown".

	UFUNCTION( BlueprintCallable, Category = "Representation" )
	void SetMapRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type, bool visible );
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	bool GetMapRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type ) const;
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	void SetCompassRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type, bool visible );
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	bool GetCompassRepresentationTypeFilter( APawn* owningPlayerPawn, ERepresentationType type ) const;

	// View distances

	/** On the server, asks the representation's actor to change its view distance. On a client, changes the representation on this machine only. */
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	void SetCompassViewDistanceForActorRepresentation( UKRActorRepresentation* actorRepresentation, ECompassViewDistance viewDistance );
	/** Returns the distance in world units, or 0 if the settings lack it. */
	UFUNCTION( BlueprintPure, Category = "Representation" )
	float GetDistanceValueFromCompassViewDistance( ECompassViewDistance compassViewDistance ) const;

	/** Logs the replicated representations. */
	void DumpActorRepresentations() const;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationEvent mOnActorRepresentationAdded;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationEvent mOnActorRepresentationRemoved;

	/** Broadcast when a representation was refreshed or received, but not when it has only moved. */
	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationEvent mOnActorRepresentationUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationShowChanged mOnActorRepresentationUpdatedCompassShow;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationShowChanged mOnActorRepresentationUpdatedMapShow;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationTypeFiltered mOnActorRepresentationTypeFilteredOnMap;

	UPROPERTY( BlueprintAssignable, Category = "Representation" )
	FOnActorRepresentationTypeFiltered mOnActorRepresentationTypeFilteredOnCompass;

private:
	friend FKRActorRepresentationReplicator;

	using FRepresentationList = TArray<TObjectPtr<UKRActorRepresentation>>;
	using FRepresentationsByActor = TMap<FObjectKey, TWeakObjectPtr<UKRActorRepresentation>>;

	/**
	 * Returns the name that a replicated representation has on every machine. The names differ only in their numbers, because the process never frees
	 * the text of a name, and each restart of the session creates all representations anew.
	 */
	static FName GetReplicatedName( const FGuid& representationID );
	/** Returns a new identifier whose replicated name is free. */
	FGuid MakeRepresentationID();
	FName MakeUniqueIfTaken( const UClass* representationClass, FName name );
	void AddToReplicatedList( UKRActorRepresentation* representation, const FGuid& representationID );
	void Refresh( UKRActorRepresentation* representation );
	/** Finds the actor's representation: in the index on the server, and in the list on a client, where the actors of representations come and go. */
	UKRActorRepresentation* FindByActor( const FRepresentationList& list, const FRepresentationsByActor& index, const AActor* realActor ) const;
	void AddToIndex( FRepresentationsByActor& index, UKRActorRepresentation* representation ) const;
	void RemoveFromIndex( FRepresentationsByActor& index, const UKRActorRepresentation* representation ) const;
	void SetClientState( UNetConnection* connection, const TSharedRef<FKRActorRepresentationReplicatorDeltaState>& state ) const;
	/** Returns the package map of the connection to the server, or null anywhere but on a client. */
	UPackageMap* GetServerPackageMap() const;

	/** Every representation that this machine shows, in the order of addition. */
	UPROPERTY()
	TArray<TObjectPtr<UKRActorRepresentation>> mAllRepresentations;

	/** On the server, the representations whose actors are not static. */
	UPROPERTY()
	TArray<TObjectPtr<UKRActorRepresentation>> mMovingRepresentations;

	/** The representations that the server sends, or that the client has received. */
	UPROPERTY()
	TArray<TObjectPtr<UKRActorRepresentation>> mReplicatedRepresentations;

	/** The representations of mReplicatedRepresentations by their identifiers. */
	UPROPERTY()
	TMap<FGuid, TObjectPtr<UKRActorRepresentation>> mReplicatedRepresentationMap;

	UPROPERTY( Replicated )
	FKRActorRepresentationReplicator mActorRepresentationReplicator;

	/** Raised whenever the replicated list or one of its representations changes. */
	uint64 mReplicatedListVersion = 0;

	/** Raised by every tick on the server. Each step starts a new cycle of position updates. */
	uint64 mMovingUpdateCounter = 0;

	/** On the server, the indexes of mAllRepresentations and mReplicatedRepresentations. */
	FRepresentationsByActor mRepresentationsByActor;
	FRepresentationsByActor mReplicatedRepresentationsByActor;

	/** What each client has been sent. The net driver owns the states. */
	mutable TMap<TWeakObjectPtr<UNetConnection>, TWeakPtr<FKRActorRepresentationReplicatorDeltaState>> mClientStates;

	/** The view distances whose absence from the settings has been logged. */
	mutable TSet<ECompassViewDistance> mReportedViewDistances;
};
