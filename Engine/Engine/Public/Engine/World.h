#pragma once

#include "CollisionQueryParams.h"
#include "CoreMinimal.h"
#include "Delegates/Delegate.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/EngineTypes.h"
#include "Engine/LatentActionManager.h"
#include "Engine/Level.h"
#include "Subsystems/SubsystemCollection.h"
#include "Subsystems/WorldSubsystem.h"
#include "Templates/Casts.h"
#include "UObject/Object.h"
#include "WorldCollision.h"
#include "World.generated.h"

class AActor;
class AController;
class AGameModeBase;
class AGameStateBase;
class APawn;
class APlayerController;
class APhysicsVolume;
class AWorldSettings;
class FPhysicsScene;
class IInterface_PostProcessVolume;
class FTimerManager;
class FTickSchedule;
class UGameInstance;
class ULevelStreaming;
class ULocalPlayer;
class UMaterialParameterCollection;
class UMaterialParameterCollectionInstance;
class UNetDriver;
class UPlayer;
class UWorldPartition;

/** The options for spawning an actor. */
struct ENGINE_API FActorSpawnParameters
{
	FActorSpawnParameters();

	enum class ESpawnActorNameMode : uint8
	{
		Required_Fatal, // A name that is already taken is a fatal error.
		Required_ErrorAndReturnNull,
		Required_ReturnNull,
		Requested, // Another name is generated if this one is taken.
	};

	FName Name;
	AActor* Template = nullptr; // an actor whose properties are copied to the new one
	AActor* Owner = nullptr;
	APawn* Instigator = nullptr;
	ULevel* OverrideLevel = nullptr; // If null, the owner's level or else the persistent level is used.
	ESpawnActorNameMode NameMode = ESpawnActorNameMode::Required_Fatal;
	ESpawnActorCollisionHandlingMethod SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::Undefined;
	ESpawnActorScaleMethod TransformScaleMethod = ESpawnActorScaleMethod::MultiplyWithRoot;
	EObjectFlags ObjectFlags;
	TFunction<void(AActor*)> CustomPreSpawnInitalization; // Called right after the constructor.

	uint8 bNoFail : 1;
	uint8 bDeferConstruction : 1;
	uint8 bAllowDuringConstructionScript : 1;
	uint8 bForceGloballyUniqueName : 1;
	/** Whether the actor is a client's copy of an actor that the server replicates. */
	uint8 bRemoteOwned : 1;
};

/** Iterates over one of the world's actor lists, skipping destroyed actors. */
template<class ActorType> class TWorldActorIterator
{
public:
	explicit TWorldActorIterator(const TArray<TWeakObjectPtr<ActorType>>& InActors)
		: Actors(&InActors)
	{
		SkipDead();
	}

	explicit operator bool() const { return Index < Actors->Num(); }
	TWorldActorIterator& operator++()
	{
		++Index;
		SkipDead();
		return *this;
	}
	TWorldActorIterator operator++(int)
	{
		TWorldActorIterator Old = *this;
		++*this;
		return Old;
	}
	const TWeakObjectPtr<ActorType>& operator*() const { return (*Actors)[Index]; }
	const TWeakObjectPtr<ActorType>* operator->() const { return &(*Actors)[Index]; }

private:
	void SkipDead()
	{
		while (Index < Actors->Num() && !(*Actors)[Index].IsValid())
		{
			++Index;
		}
	}

	const TArray<TWeakObjectPtr<ActorType>>* Actors;
	int32 Index = 0;
};

using FConstPlayerControllerIterator = TWorldActorIterator<APlayerController>;
using FConstPhysicsVolumeIterator = TWorldActorIterator<APhysicsVolume>;

DECLARE_MULTICAST_DELEGATE_OneParam(FOnActorSpawned, AActor*);

/** The options for initialising a new world. */
struct FWorldInitializationValues
{
	TSubclassOf<AGameModeBase> DefaultGameMode;
};

/**
 * Holds levels and their actors, with its own clock, net mode and subsystems. Any number of worlds can run side by side.
 *
 * A world is also an asset: the map that it was loaded from. Its owner ticks it, passing in the elapsed time.
 */
UCLASS(config=Engine)
class ENGINE_API UWorld final : public UObject
{
	GENERATED_BODY()

public:
	UWorld(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
	virtual ~UWorld() override;

	using InitializationValues = FWorldInitializationValues;

	/**
	 * Loads a map into a new world. If the map is already loaded, the new world's package name gets a prefix. Returns null, with the reason in
	 * OutError, if the map cannot be read.
	 */
	static UWorld* LoadWorld(const FString& MapPackageName, EWorldType::Type InWorldType, FString& OutError);
	/** Creates an empty world with a persistent level and world settings. It is initialised, but has not begun play. */
	static UWorld* CreateWorld(
		const EWorldType::Type InWorldType, bool bInformEngineOfWorld, FName WorldName = NAME_None, UPackage* InWorldPackage = nullptr, bool bAddToRoot = true);
	void InitWorld(const InitializationValues IVS = InitializationValues());
	/** Ends the play of all actors and shuts down the world's subsystems. bSessionEnded says whether play is over for good. */
	void CleanupWorld(bool bSessionEnded = true, bool bCleanupResources = true, UWorld* NewWorld = nullptr);
	/** Cleans up the world and destroys it. */
	void DestroyWorld(bool bInformEngineOfWorld, UWorld* NewWorld = nullptr);

	// --- State ---

	UPROPERTY(Transient)
	TObjectPtr<ULevel> PersistentLevel;

	UPROPERTY(Transient)
	TObjectPtr<UNetDriver> NetDriver;

	FURL URL;
	TEnumAsByte<EWorldType::Type> WorldType;
	FString StreamingLevelsPrefix;

	double TimeSeconds = 0.0; // the game time; it stops while the game is paused, and follows the time dilation
	double UnpausedTimeSeconds = 0.0; // the time including pauses; it follows the time dilation
	double RealTimeSeconds = 0.0;
	double AudioTimeSeconds = 0.0;
	float DeltaTimeSeconds = 0.f;
	float DeltaRealTimeSeconds = 0.f;
	double PauseDelay = 0.0;
	ETickingGroup TickGroup = TG_NewlySpawned;

	uint8 bInTick : 1;
	uint8 bIsTearingDown : 1;
	uint8 bIsWorldInitialized : 1;
	uint8 bShouldTick : 1;
	uint8 bIsLevelStreamingFrozen : 1;
	uint8 bMatchStarted : 1;

	// --- Identity ---

	virtual UWorld* GetWorld() const override { return const_cast<UWorld*>(this); }
	bool IsGameWorld() const
	{
		return WorldType == EWorldType::Game || WorldType == EWorldType::PIE || WorldType == EWorldType::GamePreview || WorldType == EWorldType::GameRPC;
	}
	bool IsEditorWorld() const { return WorldType == EWorldType::Editor || WorldType == EWorldType::EditorPreview; }
	bool IsPlayInEditor() const { return WorldType == EWorldType::PIE; }
	/** Returns the short name of the map. */
	const FString GetMapName() const;
	static FString RemovePIEPrefix(const FString& Source, int32* OutPIEInstanceID = nullptr);
	static FString ConvertToPIEPackageName(const FString& PackageName, int32 PIEInstanceID);

	/** Returns the net driver's mode or, without a net driver, the mode that the world was given. */
	ENetMode GetNetMode() const;
	bool IsNetMode(ENetMode Mode) const { return GetNetMode() == Mode; }
	void SetNetModeWithoutDriver(ENetMode Mode) { NetModeWithoutDriver = Mode; }
	bool IsServer() const { return GetNetMode() != NM_Client; }
	UNetDriver* GetNetDriver() const { return NetDriver; }
	void SetNetDriver(UNetDriver* NewDriver) { NetDriver = NewDriver; }
	bool Listen(FURL& InURL);

	// --- Time ---

	double GetTimeSeconds() const { return TimeSeconds; }
	double GetRealTimeSeconds() const { return RealTimeSeconds; }
	float GetDeltaSeconds() const { return DeltaTimeSeconds; }

	// --- Play ---

	/** Spawns the game mode that the URL, the world settings or the configuration names, on a server. */
	bool SetGameMode(const FURL& InURL);
	/** Initialises all actors. See AGameModeBase for the order of the steps. */
	void InitializeActorsForPlay(const FURL& InURL, bool bResetTime = true);
	void BeginPlay();
	bool AreActorsInitialized() const;
	bool HasBegunPlay() const;
	bool GetBegunPlay() const { return bBegunPlay; }
	void SetBegunPlay(bool bHasBegunPlay);
	bool IsPaused() const;

	void Tick(ELevelTick TickType, float DeltaSeconds);

	FSimpleMulticastDelegate OnWorldBeginPlay;
	FSimpleMulticastDelegate OnWorldMatchStarting;

	// --- Actors ---

	AActor* SpawnActor(UClass* Class, const FVector* Location = nullptr, const FRotator* Rotation = nullptr,
		const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters());
	AActor* SpawnActor(UClass* Class, const FTransform* Transform, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters());
	AActor* SpawnActorAbsolute(UClass* Class, const FTransform& AbsoluteTransform, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters());

	template<class T> T* SpawnActor(const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters())
	{
		return CastChecked<T>(SpawnActor(T::StaticClass(), nullptr, nullptr, SpawnParameters), ECastCheckedType::NullAllowed);
	}
	template<class T> T* SpawnActor(const FVector& Location, const FRotator& Rotation, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters())
	{
		return CastChecked<T>(SpawnActor(T::StaticClass(), &Location, &Rotation, SpawnParameters), ECastCheckedType::NullAllowed);
	}
	template<class T> T* SpawnActor(UClass* Class, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters())
	{
		return CastChecked<T>(SpawnActor(Class, nullptr, nullptr, SpawnParameters), ECastCheckedType::NullAllowed);
	}
	template<class T>
	T* SpawnActor(UClass* Class, const FVector& Location, const FRotator& Rotation, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters())
	{
		return CastChecked<T>(SpawnActor(Class, &Location, &Rotation, SpawnParameters), ECastCheckedType::NullAllowed);
	}
	template<class T> T* SpawnActor(UClass* Class, const FTransform& Transform, const FActorSpawnParameters& SpawnParameters = FActorSpawnParameters())
	{
		return CastChecked<T>(SpawnActor(Class, &Transform, SpawnParameters), ECastCheckedType::NullAllowed);
	}
	/** Spawns an actor that waits for FinishSpawning. Values that are set until then are in place for BeginPlay. */
	template<class T>
	T* SpawnActorDeferred(UClass* Class, const FTransform& Transform, AActor* Owner = nullptr, APawn* Instigator = nullptr,
		ESpawnActorCollisionHandlingMethod CollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::Undefined,
		ESpawnActorScaleMethod TransformScaleMethod = ESpawnActorScaleMethod::MultiplyWithRoot)
	{
		FActorSpawnParameters SpawnParameters;
		SpawnParameters.SpawnCollisionHandlingOverride = CollisionHandlingOverride;
		SpawnParameters.TransformScaleMethod = TransformScaleMethod;
		SpawnParameters.Owner = Owner;
		SpawnParameters.Instigator = Instigator;
		SpawnParameters.bDeferConstruction = true;
		return Class ? Cast<T>(SpawnActor(Class, &Transform, SpawnParameters)) : nullptr;
	}

	bool DestroyActor(AActor* Actor, bool bNetForce = false, bool bShouldModifyLevel = true);
	int32 GetActorCount() const;
	void AddNetworkActor(AActor* Actor);
	void RemoveNetworkActor(AActor* Actor) const;

	FDelegateHandle AddOnActorSpawnedHandler(const FOnActorSpawned::FDelegate& InHandler) const { return OnActorSpawned.Add(InHandler); }
	void RemoveOnActorSpawnedHandler(FDelegateHandle InHandle) const { OnActorSpawned.Remove(InHandle); }
	FDelegateHandle AddOnActorPreSpawnInitialization(const FOnActorSpawned::FDelegate& InHandler) const { return OnActorPreSpawnInitialization.Add(InHandler); }
	void RemoveOnActorPreSpawnInitialization(FDelegateHandle InHandle) const { OnActorPreSpawnInitialization.Remove(InHandle); }

	AWorldSettings* GetWorldSettings(bool bCheckStreamingPersistent = false, bool bChecked = true) const;
	AGameModeBase* GetAuthGameMode() const { return AuthorityGameMode; }
	template<class T> T* GetAuthGameMode() const { return Cast<T>(AuthorityGameMode); }
	AGameStateBase* GetGameState() const { return GameState; }
	template<class T> T* GetGameState() const { return Cast<T>(GameState); }
	void SetGameState(AGameStateBase* NewGameState);

	FConstPlayerControllerIterator GetPlayerControllerIterator() const { return FConstPlayerControllerIterator(PlayerControllerList); }
	APlayerController* GetFirstPlayerController() const;
	template<class T> T* GetFirstPlayerController() const { return Cast<T>(GetFirstPlayerController()); }
	ULocalPlayer* GetFirstLocalPlayerFromController() const;
	int32 GetNumPlayerControllers() const { return PlayerControllerList.Num(); }
	void AddController(AController* Controller);
	void RemoveController(AController* Controller);
	/** Logs a player in and spawns the player controller, calling Login and then PostLogin. Returns null and sets Error if the player is refused. */
	APlayerController* SpawnPlayActor(
		UPlayer* Player, ENetRole RemoteRole, const FURL& InURL, const struct FUniqueNetIdRepl& UniqueId, FString& Error, uint8 InNetPlayerIndex = 0);
	APhysicsVolume* GetDefaultPhysicsVolume() const { return DefaultPhysicsVolume; }
	void AddPhysicsVolume(APhysicsVolume* Volume);
	void RemovePhysicsVolume(APhysicsVolume* Volume);
	FConstPhysicsVolumeIterator GetNonDefaultPhysicsVolumeIterator() const { return FConstPhysicsVolumeIterator(NonDefaultPhysicsVolumeList); }

	/** The post-process volumes, by ascending priority. A volume adds and removes itself. */
	TArray<IInterface_PostProcessVolume*> PostProcessVolumes;
	/** Adds a volume behind those of the same priority, unless it is listed already. */
	void InsertPostProcessVolume(IInterface_PostProcessVolume* InVolume);
	void RemovePostProcessVolume(IInterface_PostProcessVolume* InVolume) { PostProcessVolumes.Remove(InVolume); }
	float GetGravityZ() const;
	float GetDefaultGravityZ() const;

	// --- Managers ---

	UGameInstance* GetGameInstance() const { return OwningGameInstance; }
	template<class T> T* GetGameInstance() const { return Cast<T>(OwningGameInstance); }
	void SetGameInstance(UGameInstance* NewGI) { OwningGameInstance = NewGI; }

	FTimerManager& GetTimerManager() const { return *TimerManager; }
	FLatentActionManager& GetLatentActionManager() { return LatentActionManager; }
	FTickSchedule& GetTickSchedule() const { return *TickSchedule; }

	template<class T> T* GetSubsystem() const { return SubsystemCollection.GetSubsystem<T>(T::StaticClass()); }
	template<class T> static T* GetSubsystem(const UWorld* World) { return World ? World->GetSubsystem<T>() : nullptr; }
	template<class T> TArray<T*> GetSubsystemArrayCopy() const { return SubsystemCollection.GetSubsystemArrayCopy<T>(T::StaticClass()); }

	UMaterialParameterCollectionInstance* GetParameterCollectionInstance(const UMaterialParameterCollection* Collection) const;

	// --- Levels ---

	const TArray<TObjectPtr<ULevel>>& GetLevels() const { return Levels; }
	int32 GetNumLevels() const { return Levels.Num(); }
	ULevel* GetLevel(int32 InLevelIndex) const { return Levels[InLevelIndex]; }
	const TArray<TObjectPtr<ULevelStreaming>>& GetStreamingLevels() const { return StreamingLevels; }
	void AddStreamingLevel(ULevelStreaming* StreamingLevelToAdd);
	void AddUniqueStreamingLevel(ULevelStreaming* StreamingLevelToAdd);
	ULevelStreaming* GetLevelStreamingForPackageName(FName PackageName) const;

	/** Adds a level to play: registers its components, initialises its actors, broadcasts the level events and, if the world plays, calls BeginPlay. */
	void AddToWorld(ULevel* Level, const FTransform& LevelTransform = FTransform::Identity, bool bConsiderTimeLimit = true);
	/** Removes a level from play: broadcasts PreLevelRemovedFromWorld while its actors are intact, then ends their play. */
	void RemoveFromWorld(ULevel* Level, bool bAllowIncrementalRemoval = false);
	/** Advances the world partition and each streaming level by one step. */
	void UpdateLevelStreaming();
	/** Completes all pending level streaming at once. */
	void FlushLevelStreaming();
	void BlockTillLevelStreamingCompleted();
	bool IsVisibilityRequestPending() const;

	UWorldPartition* GetWorldPartition() const;
	bool IsPartitionedWorld() const { return GetWorldPartition() != nullptr; }
	static bool IsPartitionedWorld(const UWorld* World) { return World && World->IsPartitionedWorld(); }

	// --- Travel ---

	/** Makes the server and its players travel to another map, at the end of the frame. */
	bool ServerTravel(const FString& InURL, bool bAbsolute = false, bool bShouldSkipGameNotify = false);
	FString NextURL;
	float NextSwitchCountdown = 0.f;
	ETravelType NextTravelType = TRAVEL_Absolute;

	// --- Space: traces, sweeps and overlaps ---
	// Each query returns true if something blocks; a query by object type returns true if anything is found. A query with a component's own shape uses that
	// component's responses. Hits are sorted by distance, and equal ones by the order in which their bodies were added to the world. Any number of threads
	// may run queries while the game thread waits.

	bool LineTraceTestByChannel(const FVector& Start, const FVector& End, ECollisionChannel TraceChannel,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool LineTraceSingleByChannel(FHitResult& OutHit, const FVector& Start, const FVector& End, ECollisionChannel TraceChannel,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool LineTraceMultiByChannel(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, ECollisionChannel TraceChannel,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool SweepTestByChannel(const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel TraceChannel, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool SweepSingleByChannel(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel TraceChannel,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool SweepMultiByChannel(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel TraceChannel,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool OverlapBlockingTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel TraceChannel, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool OverlapAnyTestByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel TraceChannel, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;
	bool OverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, ECollisionChannel TraceChannel,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam) const;

	bool LineTraceSingleByObjectType(FHitResult& OutHit, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& ObjectQueryParams,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool LineTraceMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FCollisionObjectQueryParams& ObjectQueryParams,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool SweepSingleByObjectType(FHitResult& OutHit, const FVector& Start, const FVector& End, const FQuat& Rot,
		const FCollisionObjectQueryParams& ObjectQueryParams, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool SweepMultiByObjectType(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot,
		const FCollisionObjectQueryParams& ObjectQueryParams, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool OverlapMultiByObjectType(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot,
		const FCollisionObjectQueryParams& ObjectQueryParams, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;

	bool LineTraceSingleByProfile(FHitResult& OutHit, const FVector& Start, const FVector& End, FName ProfileName,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool LineTraceMultiByProfile(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, FName ProfileName,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool SweepMultiByProfile(TArray<FHitResult>& OutHits, const FVector& Start, const FVector& End, const FQuat& Rot, FName ProfileName,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;
	bool OverlapMultiByProfile(TArray<FOverlapResult>& OutOverlaps, const FVector& Pos, const FQuat& Rot, FName ProfileName,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam) const;

	bool ComponentSweepMulti(TArray<FHitResult>& OutHits, UPrimitiveComponent* PrimComp, const FVector& Start, const FVector& End, const FQuat& Rot,
		const FComponentQueryParams& Params) const;
	bool ComponentSweepMulti(TArray<FHitResult>& OutHits, UPrimitiveComponent* PrimComp, const FVector& Start, const FVector& End, const FRotator& Rot,
		const FComponentQueryParams& Params) const
	{
		return ComponentSweepMulti(OutHits, PrimComp, Start, End, Rot.Quaternion(), Params);
	}
	bool ComponentOverlapMulti(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
		const FComponentQueryParams& Params = FComponentQueryParams::DefaultComponentQueryParams,
		const FCollisionObjectQueryParams& ObjectQueryParams = FCollisionObjectQueryParams::DefaultObjectQueryParam) const;
	bool ComponentOverlapMulti(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FRotator& Rot,
		const FComponentQueryParams& Params = FComponentQueryParams::DefaultComponentQueryParams,
		const FCollisionObjectQueryParams& ObjectQueryParams = FCollisionObjectQueryParams::DefaultObjectQueryParam) const
	{
		return ComponentOverlapMulti(OutOverlaps, PrimComp, Pos, Rot.Quaternion(), Params, ObjectQueryParams);
	}
	bool ComponentOverlapMultiByChannel(TArray<FOverlapResult>& OutOverlaps, const UPrimitiveComponent* PrimComp, const FVector& Pos, const FQuat& Rot,
		ECollisionChannel TraceChannel, const FComponentQueryParams& Params = FComponentQueryParams::DefaultComponentQueryParams,
		const FCollisionObjectQueryParams& ObjectQueryParams = FCollisionObjectQueryParams::DefaultObjectQueryParam) const;

	// Asynchronous queries, which run at the start of the next frame. The result is passed to the delegate and can be fetched during that frame.

	FTraceHandle AsyncLineTraceByChannel(EAsyncTraceType InTraceType, const FVector& Start, const FVector& End, ECollisionChannel TraceChannel,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam, const FTraceDelegate* InDelegate = nullptr,
		uint32 UserData = 0);
	FTraceHandle AsyncSweepByChannel(EAsyncTraceType InTraceType, const FVector& Start, const FVector& End, const FQuat& Rot, ECollisionChannel TraceChannel,
		const FCollisionShape& CollisionShape, const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam, const FTraceDelegate* InDelegate = nullptr,
		uint32 UserData = 0);
	FTraceHandle AsyncOverlapByChannel(const FVector& Pos, const FQuat& Rot, ECollisionChannel TraceChannel, const FCollisionShape& CollisionShape,
		const FCollisionQueryParams& Params = FCollisionQueryParams::DefaultQueryParam,
		const FCollisionResponseParams& ResponseParam = FCollisionResponseParams::DefaultResponseParam, const FOverlapDelegate* InDelegate = nullptr,
		uint32 UserData = 0);
	/** Returns whether the query's result is available or still to come. */
	bool IsTraceHandleValid(const FTraceHandle& Handle, bool bOverlapTrace) const;
	bool QueryTraceData(const FTraceHandle& Handle, FTraceDatum& OutData) const;
	/** Runs the pending asynchronous queries. The world calls it at the start of each frame. */
	void FinishAsyncTrace();

	/** Returns whether the actor would overlap blocking geometry at this location. ProposedAdjustment receives a move out of it, if one is found. */
	bool EncroachingBlockingGeometry(const AActor* TestActor, FVector TestLocation, FRotator TestRotation, FVector* ProposedAdjustment = nullptr);
	/** Adjusts PlaceLocation until the actor fits there. Returns false if no free location is found nearby. */
	bool FindTeleportSpot(const AActor* TestActor, FVector& PlaceLocation, FRotator PlaceRotation);

	/** Returns the scene that holds the world's collision bodies. It is created when the first body is added. */
	FPhysicsScene* GetPhysicsScene() const;

	// --- UObject ---

	virtual void BeginDestroy() override;
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);

private:
	friend class AActor;
	friend class FMapFile;
	friend class ULevel;
	friend class ULevelStreaming;

	void AddPersistentLevel();

	bool CanPlaceActor(const AActor* Template, ESpawnActorCollisionHandlingMethod Method, FTransform& InOutTransform);
	void TickActors(ELevelTick TickType, float DeltaSeconds, bool bPaused);
	void EndPlayOfAllActors(EEndPlayReason::Type Reason);

	UPROPERTY(Transient)
	TArray<TObjectPtr<ULevel>> Levels;

	UPROPERTY(Transient)
	TArray<TObjectPtr<ULevelStreaming>> StreamingLevels;

	UPROPERTY(Transient)
	TObjectPtr<AGameModeBase> AuthorityGameMode;

	UPROPERTY(Transient)
	TObjectPtr<AGameStateBase> GameState;

	UPROPERTY(Transient)
	TObjectPtr<UGameInstance> OwningGameInstance;

	UPROPERTY(Transient)
	TObjectPtr<APhysicsVolume> DefaultPhysicsVolume;

	UPROPERTY(Transient)
	mutable TArray<TObjectPtr<UMaterialParameterCollectionInstance>> ParameterCollectionInstances;

	TArray<TWeakObjectPtr<APlayerController>> PlayerControllerList;
	TArray<TWeakObjectPtr<APhysicsVolume>> NonDefaultPhysicsVolumeList;

	mutable TSharedPtr<FPhysicsScene> PhysicsScene;
	TUniquePtr<FTimerManager> TimerManager;
	TSharedPtr<FTickSchedule> TickSchedule;
	FLatentActionManager LatentActionManager;
	FObjectSubsystemCollection<UWorldSubsystem> SubsystemCollection;

	mutable FOnActorSpawned OnActorSpawned;
	mutable FOnActorSpawned OnActorPreSpawnInitialization;

	ENetMode NetModeWithoutDriver = NM_Standalone;
	int32 BeginPlayCallDepth = 0;
	uint8 bActorsInitialized : 1;
	uint8 bBegunPlay : 1;
	uint8 bStartup : 1;
};

/** The delegates for events of all worlds of the process. Each broadcast passes the world. */
class ENGINE_API FWorldDelegates
{
public:
	DECLARE_MULTICAST_DELEGATE_OneParam(FWorldEvent, UWorld*);
	DECLARE_MULTICAST_DELEGATE_TwoParams(FWorldInitializationEvent, UWorld*, const UWorld::InitializationValues);
	DECLARE_MULTICAST_DELEGATE_ThreeParams(FWorldCleanupEvent, UWorld*, bool /*bSessionEnded*/, bool /*bCleanupResources*/);
	DECLARE_MULTICAST_DELEGATE_TwoParams(FOnLevelChanged, ULevel*, UWorld*);
	DECLARE_MULTICAST_DELEGATE_ThreeParams(FOnWorldTickStart, UWorld*, ELevelTick, float);

	/** The parameters of the event that all actors of a world have been initialised. */
	struct FActorsInitializedParams
	{
		UWorld* World;
	};
	DECLARE_MULTICAST_DELEGATE_OneParam(FOnWorldInitializedActors, const FActorsInitializedParams&);

	static FWorldInitializationEvent OnPreWorldInitialization;
	static FWorldInitializationEvent OnPostWorldInitialization;
	static FWorldEvent OnPostWorldCreation;
	static FWorldEvent OnPreWorldFinishDestroy;
	static FWorldEvent OnWorldBeginTearDown;
	static FWorldCleanupEvent OnWorldCleanup;
	static FWorldCleanupEvent OnPostWorldCleanup;
	static FOnWorldInitializedActors OnWorldInitializedActors;

	/** Broadcast when a level's actors are initialised but have not begun play. For the initial levels, that is before any actor begins play. */
	static FOnLevelChanged LevelAddedToWorldPreBeginPlay;
	static FOnLevelChanged LevelAddedToWorld;
	/** Broadcast before a level is removed, while its actors are still intact. */
	static FOnLevelChanged PreLevelRemovedFromWorld;
	static FOnLevelChanged LevelRemovedFromWorld;

	static FOnWorldTickStart OnWorldTickStart;
	static FOnWorldTickStart OnWorldTickEnd;
	/** Broadcast after the last tick group, before the net driver sends. */
	static FOnWorldTickStart OnWorldPostActorTick;
	static FOnWorldTickStart OnWorldPreActorTick;

	DECLARE_MULTICAST_DELEGATE_OneParam(FGameInstanceEvent, UGameInstance*);
	static FGameInstanceEvent OnStartGameInstance;
};

/** The world that was loaded last in this process. Prefer an object's own GetWorld, since there may be several worlds. */
extern ENGINE_API class FWorldProxy GWorld;

/** Lets GWorld be used like a pointer. */
class FWorldProxy
{
public:
	UWorld* GetReference() const { return World; }
	operator UWorld*() const { return World; }
	UWorld* operator->() const { return World; }
	FWorldProxy& operator=(UWorld* InWorld)
	{
		World = InWorld;
		return *this;
	}

private:
	UWorld* World = nullptr;
};
