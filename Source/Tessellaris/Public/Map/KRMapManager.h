#pragma once

#include "Engine/HitResult.h"
#include "Engine/Texture2D.h"
#include "KRSubsystem.h"
#include "Map/KRFogOfWarTask.h"
#include "Map/KRMapMarker.h"
#include "Save/KRSaveInterface.h"
#include "Templates/UniquePtr.h"
#include "UObject/ObjectKey.h"
#include "KRMapManager.generated.h"

class AKRActorRepresentationManager;
class AKRMinimapCaptureActor;
class AKRPlayerController;
class AKRPlayerState;
class FDebugDisplayInfo;
class FDisplayDebugManager;
class FMarkerMessages;
class UCanvas;
class UHierarchicalInstancedStaticMeshComponent;
class UKRActorRepresentation;
class UKRHighlightedMarker;
class UKRMapMarkerRepresentation;
class UNiagaraComponent;
class UStaticMeshComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnMapMarkerAdded, int32, markerID );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnMapMarkerRemoved, int32, index );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FOnMarkerHighlightUpdated, UKRActorRepresentation*, actorRepresentation, bool, highlighted, AKRPlayerState*, playerState );

/** A player who waits for the fog of war, or is receiving it. */
USTRUCT()
struct TESSELLARIS_API FFogOfWarQueuePair
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AKRPlayerController> PlayerController;

	/** The number of bytes that were sent. */
	int32 TransferIndex = 0;

	/** The compressed image. It is made when the transfer starts. */
	TArray<uint8> CompressedData;
};

/** A player who waits for the markers, or is receiving them. */
USTRUCT()
struct TESSELLARIS_API FMapMarkerQueuePair
{
	GENERATED_BODY()

	UPROPERTY()
	TObjectPtr<AKRPlayerController> PlayerController;

	/** The next slot to send. */
	int32 TransferIndex = 0;
};

/** What a player has highlighted on the map. */
USTRUCT()
struct TESSELLARIS_API FHighlightedMarkerPair
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TObjectPtr<AKRPlayerState> PlayerState;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRHighlightedMarker> HighlightedMarker;
};

/**
 * Keeps the map: its fog of war, the markers that players have placed, and what each player has highlighted.
 *
 * Every machine has its own copy of all three. A machine changes its copy first and then tells the server, which tells all other machines. A client
 * asks for the server's copies when it joins. Each machine clears the fog around the representations that it knows.
 */
UCLASS()
class TESSELLARIS_API AKRMapManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRMapManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRMapManager* Get( const UObject* worldContext );

	AKRMapManager();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;
	bool ShouldSave_Implementation() const override { return true; }

	/** Draws the debug information for the categories MapMarkers and FogOfWar. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// --- KRMapManager_Markers.cpp: the slots of the markers. The ID of a marker is the index of its slot ---

	/** The limit of the names and category names that players give to markers. All players are sent them. */
	static constexpr int32 MaxMarkerNameLength = 128;

	/** Adds a marker that has no ID yet, on all machines. Returns whether it was added, and the stored copy. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	bool AddNewMapMarker( const FMapMarker& mapMarker, FMapMarker& out_NewMapMarker );
	/** Stores a marker under its ID, on this machine, and fills a gap below it with free slots. Returns false for an ID beyond the limit. */
	bool AddIndexedMapMarker( const FMapMarker& mapMarker );
	/** Replaces the marker with the same ID, on all machines or only on this one. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void UpdateMapMarker( const FMapMarker& mapMarker, bool localUpdateOnly );
	/** Removes a marker on all machines. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void RemoveMapMarker( const FMapMarker& mapMarker );
	/** Frees a slot, on this machine. Returns false if there is no such slot. */
	bool RemoveMapMarkerOnIndex( int32 index );

	/** Appends all slots. A free one holds a marker without an ID. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void GetMapMarkers( TArray<FMapMarker>& out_mapMarkers ) const { out_mapMarkers.Append( mMapMarkers ); }
	const TArray<FMapMarker>& GetMapMarkerSlots() const { return mMapMarkers; }
	/** Returns the number of markers, without the free slots. */
	UFUNCTION( BlueprintPure, Category = "Map" )
	int32 GetNumMapMarkers() const;
	UFUNCTION( BlueprintPure, Category = "Map" )
	int32 GetMaxNumMapMarkers() const { return mMaxNumMapMarkers; }
	UFUNCTION( BlueprintPure, Category = "Map" )
	bool CanAddNewMapMarker() const { return GetNumMapMarkers() < mMaxNumMapMarkers; }

	/** These return the representation by which the map and the compass show a marker, or null. */
	UKRMapMarkerRepresentation* FindMapMarkerRepresentation( const FMapMarker& mapMarker ) const;
	UKRMapMarkerRepresentation* FindMapMarkerRepresentation( int32 markerID ) const;

	/** Applies a remote player's change on the server and passes it on to all remote players, the sender included. */
	void AddMapMarkerFromPlayer( AKRPlayerController* sender, const FMapMarker& mapMarker );
	void RemoveMapMarkerFromPlayer( AKRPlayerController* sender, int32 index );
	void SetHighlightFromPlayer( AKRPlayerController* sender, int32 markerID );
	void SetHighlightFromPlayer( AKRPlayerController* sender, UKRActorRepresentation* representation );

	// --- KRMapManager_FogOfWar.cpp ---

	/** Clears the fog around a representation that reveals the map, if the representation has moved far enough since the last time. */
	void UpdateFogOfWar( UKRActorRepresentation* representation );
	/** Clears a disc, now or in the background. The centre and the radius are in pixels. heightPercent is from 0 to 1. */
	void DrawCircle( FVector2D center, float radius, float heightPercent, bool useGradient );
	// These two convert to pixels of the fog, and return 0 if the world has no minimap capture.
	FVector2D GetMapPositionFromWorldLocation( const FVector& worldLocation );
	float GetMapDistanceFromWorldDistance( float worldDistance );
	UFUNCTION( BlueprintPure, Category = "Map" )
	UTexture2D* GetFogOfWarTexture() const { return mFogOfWarTexture; }
	/** Returns the image: four bytes for each pixel, row by row. The third byte is 0 where the fog is whole and 255 where it is cleared. */
	const TArray<uint8>& GetFogOfWarRawData() const { return mFogOfWarRawData; }
	/** These two do nothing: the fog only clears around actors. */
	void RevealMap() {}
	void HideMap() {}

	// --- KRMapManager_Transfer.cpp: what a client is sent when it joins ---

	/** Queue a player for the server's copies. A player who waits already is not queued again. */
	void RequestFogOfWarData( AKRPlayerController* playerController );
	void RequestMapMarkerData( AKRPlayerController* playerController );
	/** Takes a chunk of the compressed fog of war, which has finalIndex bytes in all. */
	void SyncFogOfWarChanges( const TArray<uint8>& chunk, int32 finalIndex );
	void SyncMapMarkerChanges( const TArray<FMapMarker>& mapMarkers );
	/** Notes that a remote player has received a message about markers, and with it all earlier ones. Ignores numbers that were never sent. */
	void ConfirmMarkerMessage( AKRPlayerController* player, int32 message );
	/** Notes on a client that the server keeps a marker of the local player in another slot than he has chosen. */
	void OnOwnMarkerMoved( uint8 oldSlot, uint8 newSlot ) { mOwnMovedMarkers.Add( oldSlot, newSlot ); }

	// --- KRMapManager_Highlights.cpp. A player has at most one highlight, and a representation is the highlight of at most one player ---

	/** Makes the representation the player's highlight, on all machines. Null clears the highlight. */
	void SetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation );
	/** These two change a player's highlight on this machine, to a representation or to a marker. A null representation clears it. */
	void OnSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation );
	void OnSetHighLightMarker( AKRPlayerState* playerState, int32 markerID );
	/** On a client, asks the server for the change. On the server, tells all remote players what the player has highlighted now. */
	void SyncSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation );
	/** Makes a marker the highlight of the local player, or clears that player's highlight. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	void SetMarkerHighlighted( const FMapMarker& mapMarker, bool highlighted );

	/** Returns the colour of the player who has highlighted the marker, or black. The outputs are not written for a marker without a representation. */
	UFUNCTION( BlueprintCallable, Category = "Map" )
	FLinearColor IsMarkerHighlighted( const FMapMarker& mapMarker, bool& out_IsHighlighted, bool& out_HighlightedByLocalPlayer ) const;
	/** Returns whether a player has highlighted the representation, and if so in which colour and whether it was the local player. */
	bool IsActorRepresentationHighlighted( const UKRActorRepresentation* representation, FLinearColor& out_color, bool& out_byLocalPlayer ) const;
	/** Returns the player's highlight, or null. */
	UKRHighlightedMarker* GetHighlightedActorRepresentation( const AKRPlayerState* playerState ) const;
	/** Finds the representations of the highlights that were saved, for the players who are present. */
	void RefreshHighlightedMarkers();

	// --- KRMapManager_Stamps.cpp: the stamps in the world. A player sees and finds them while he places markers ---

	/** Shows the stamps at once, or fades them out. */
	void SetMapMarkerComponentsVisible( bool isVisible );
	/** Finds the marker of the stamp that was hit. */
	bool FindMapMarkerFromHitResult( const FHitResult& hit, FMapMarker& out_mapMarker ) const;
	/** Marks the stamp that the player points at. */
	void UpdateHoveredMapMarker( const FHitResult& hit );
	void ClearHoveredMapMarker();

	/** Broadcast when a marker has entered a slot that was free or new. */
	UPROPERTY( BlueprintAssignable, Category = "Map" )
	FOnMapMarkerAdded mOnMapMarkerAdded;

	UPROPERTY( BlueprintAssignable, Category = "Map" )
	FOnMapMarkerRemoved mOnMapMarkerRemoved;

	UPROPERTY( BlueprintAssignable, Category = "Map" )
	FOnMarkerHighlightUpdated mOnMarkerHighlightUpdated;

private:
	/** A highlight that a remote player could not be told yet. */
	struct FPendingHighlight
	{
		TWeakObjectPtr<AKRPlayerController> Receiver;
		TWeakObjectPtr<AKRPlayerState> PlayerState;

		bool operator==( const FPendingHighlight& other ) const { return Receiver == other.Receiver && PlayerState == other.PlayerState; }
	};

	void DisplayMarkers( FDisplayDebugManager& display ) const;

	// The representations

	/** Binds to the world's representation manager, and tries again in each tick until that exists. */
	void SetupRepresentationManager();
	void BindActorRepresentationManager( AKRActorRepresentationManager* manager );
	UFUNCTION()
	void OnActorRepresentationAdded( UKRActorRepresentation* representation );
	UFUNCTION()
	void OnActorRepresentationRemoved( UKRActorRepresentation* representation );
	UFUNCTION()
	void OnActorRepresentationUpdated( UKRActorRepresentation* representation );
	/** Returns all player controllers of the world that are not local. */
	TArray<AKRPlayerController*> GetRemotePlayers() const;
	/** Returns the first player controller of a client, which is its own player's; null anywhere else. */
	AKRPlayerController* GetServerCaller() const;

	// Markers

	/** Returns the first free slot, or the number of slots. */
	int32 FindFreeMarkerSlot() const;
	/** Sends a marker from a client to the server, or from the server to all remote players. */
	void SyncMapMarkerAdded( const FMapMarker& mapMarker );
	void SyncMapMarkerRemoved( int32 index );
	/** Returns the marker with its present ID. A copy that was made when the marker was added still has the first one. */
	FMapMarker WithPresentID( const FMapMarker& mapMarker ) const;
	/** Creates the representations and the stamps that markers lack. */
	void RecreateSavedMarkers();
	/** Refreshes the representations and the stamps of all markers, which look for their icons only once. */
	void ShowAllMapMarkersAnew();
	/** Creates or refreshes the representation and the stamp of a marker. The old marker is the one that its slot held before. */
	void ShowMapMarker( const FMapMarker& mapMarker, const FMapMarker& oldMarker );
	/** Drops what refers to the marker of a slot that has become free. */
	void ForgetMarkerSlot( int32 index );

	// The fog of war

	void SetupFogOfWarTexture();
	/** Raises each pixel of the fog to that of the image, which must have the same size. */
	void MergeFogOfWar( const TArray<uint8>& image );
	void CreateFogOfWarTask();
	/** Takes over what the background task has cleared, and hands it the next discs. Does nothing while it runs. */
	void UpdateFogOfWarTask();
	void UpdateDynamicFogOfWar();
	void UploadFogOfWarTexture();
	AKRMinimapCaptureActor* GetMinimapCaptureActor();

	// Transfers

	/** Ask the server for its copies, as soon as the client can. */
	void InitialFogOfWarRequest();
	void InitialMapMarkerRequest();
	void TransferFogOfWarData();
	void TransferMapMarkerData();

	// Highlights

	const FHighlightedMarkerPair* FindHighlight( const AKRPlayerState* playerState ) const;
	/** Returns the highlight that the representation is, or null. */
	const FHighlightedMarkerPair* FindHighlightOf( const UKRActorRepresentation* representation ) const;
	void AddHighlight( AKRPlayerState& playerState, UKRActorRepresentation& representation );
	/** Moves the highlight of a representation, if it has one, to where the representation is now. */
	void MoveHighlightOf( const UKRActorRepresentation& representation );
	void RemoveHighlight( AKRPlayerState* playerState );
	/** Removes a highlight from the world, the map and the compass. A save can still tell what it was. */
	void DetachHighlight( const FHighlightedMarkerPair& pair );
	/** Detaches the highlights of the players who have left. Only the server keeps them for their return. */
	void UpdateHighlightsOfAbsentPlayers();
	/** Keeps the highlight of a player who leaves with the state that he will return to. */
	void FollowPlayerState( AKRPlayerState* playerState );
	void FollowSavedHighlights();
	/** Finds the representation of a highlight that was saved or detached, or returns null. */
	UKRActorRepresentation* FindRepresentationOf( const UKRHighlightedMarker& highlight ) const;
	/** Attaches the highlights that wait for this representation. */
	void MapToHighlightedMarker( const UKRActorRepresentation* representation );
	void OnMarkerHighlightUpdated( AKRPlayerState* playerState, UKRActorRepresentation* representation, bool highlighted );
	/** Tells a remote player what a player has highlighted now, as soon as he has received both that player's state and the representation. */
	void SendHighlight( AKRPlayerController* receiver, AKRPlayerState* playerState );
	bool TrySendHighlight( AKRPlayerController& receiver, AKRPlayerState& playerState ) const;
	void SendPendingHighlights();
	UFUNCTION()
	void OnPlayerStateSlotDataUpdated( AKRPlayerState* playerState );
	UStaticMeshComponent* SpawnHighLightMarkerMeshComp();

	// Stamps

	void SpawnMapMarkerObjectOfType( const FMapMarker& mapMarker );
	void RemoveMapMarkerObjectOfType( const FMapMarker& mapMarker );
	UHierarchicalInstancedStaticMeshComponent* CreateStampComponent( int32 iconID );
	/** Returns the first number, from the given one on, that a marker's stamp has in the component of its icon; INDEX_NONE if there is none. */
	int32 FindStampInstance( const FMapMarker& mapMarker, int32 firstInstance = 0 ) const;
	void HighlightMapMarkerObject( const FMapMarker& mapMarker, bool highlighted, const FLinearColor& color );
	void HighlightMapMarkerInstance( UHierarchicalInstancedStaticMeshComponent* component, int32 instance, bool highlighted, const FLinearColor& color );
	void SetMapMarkerHovered( UHierarchicalInstancedStaticMeshComponent* component, int32 instance, bool hovered );
	/** Moves the visibility of the stamps towards its target, and goes on in the next tick until it is there. */
	void UpdateMarkerComponentVisiblity();
	void SetMarkerComponentVisiblity( float visibility );

	/** The fog of war, as one image. */
	UPROPERTY( SaveGame )
	TArray<uint8> mFogOfWarRawData;

	/** On a client, the chunks of the fog of war that have arrived. */
	TArray<uint8> mClientFogOfWarBuffer;

	UPROPERTY( SaveGame )
	TArray<FMapMarker> mMapMarkers;

	/** The size of the image in bytes. */
	int32 mFogOfWarRawDataSize = 0;

	/** The width and the height of the image in pixels. */
	int32 mFogOfWarTextureSize = 512;

	/** How many bytes of the fog of war the server sends in one tick. */
	int32 mFogOfWarTransferChunkSize = 512;

	UPROPERTY( Transient )
	TObjectPtr<UTexture2D> mFogOfWarTexture;

	/** The whole texture. The renderer reads this after the call that uploads it. */
	FUpdateTextureRegion2D mFogOfWarUpdateRegion;

	UPROPERTY( Transient )
	TObjectPtr<AKRMinimapCaptureActor> mCachedMinimapCaptureActor;

	// Copies of the values in UKRMapCompassSettings.
	float mLowestWorldLocation = 0.f;
	float mHighestWorldLocation = 0.f;
	float mFogOfWarUpperRangeMin = 0.f;
	float mFogOfWarUpperRangeMax = 0.f;
	float mFogOfWarGradientExpandValue = 0.f;
	bool mEnableFogOfWarRevealCalculations = false;
	bool mEnableFogOfWarTextureUpdates = false;

	// Only the first entry of each queue advances.
	UPROPERTY( Transient )
	TArray<FFogOfWarQueuePair> mFogOfWarTransferQueue;

	UPROPERTY( Transient )
	TArray<FMapMarkerQueuePair> mMapMarkerTransferQueue;

	UPROPERTY( Transient )
	TObjectPtr<AKRActorRepresentationManager> mActorRepresentationManager;

	/** The representations that clear the fog as they move. Each tick visits the next one. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRActorRepresentation>> mDynamicFogOfWarRevealActors;

	int32 mDynamicRevealIndex = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Map" )
	int32 mMaxNumMapMarkers = 250;

	/** The stamps in the world, by icon. */
	UPROPERTY( Transient )
	TMap<int32, TObjectPtr<UHierarchicalInstancedStaticMeshComponent>> mMapMarkerComponents;

	UPROPERTY( SaveGame )
	TArray<FHighlightedMarkerPair> mHighlightedMarkers;

	UPROPERTY( Transient )
	TObjectPtr<UHierarchicalInstancedStaticMeshComponent> mHoveredMarkerComponent;

	int32 mHoveredMarkerInstance = INDEX_NONE;

	float mMarkerComponentVisibility = 0.f;
	float mTargetMarkerComponentVisibility = 0.f;

	/** Clears the discs that wait in mPendingFogOfWarDraws. */
	TUniquePtr<FAsyncTask<FFogOfWarTask>> mFogOfWarTask;
	TArray<FFogOfWarCircle> mPendingFogOfWarDraws;
	bool mHasStartedFogOfWarTask = false;

	/** Where each representation has last cleared the fog. */
	TMap<TObjectKey<UKRActorRepresentation>, FVector> mActorMapToLocation;

	/** What the remote players know of the markers. */
	TSharedPtr<FMarkerMessages> mMarkerMessages;
	/** On a client, the present slots of the markers that the server has moved, by the slots that the local player has chosen. */
	TMap<uint8, uint8> mOwnMovedMarkers;
	TArray<FPendingHighlight> mPendingHighlights;
};
