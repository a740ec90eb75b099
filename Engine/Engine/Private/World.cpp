/*
 * Runs the life of a world: it is created or loaded, initialised, started, ticked and finally
 * cleaned up. InitWorld makes the default physics volume and the subsystems,
 * InitializeActorsForPlay prepares the actors, BeginPlay starts the game, and Tick then advances
 * clocks, network, actors and physics in a fixed order. CleanupWorld undoes this, and DestroyWorld
 * also releases the world for garbage collection. The flags for initialised, begun play and in
 * tick guard these steps against running twice or too early. ServerTravel only checks and records
 * the next URL.
 */
#include "Engine/World.h"

#include "CoreGlobals.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/LevelStreaming.h"
#include "Engine/LocalPlayer.h"
#include "Engine/NetDriver.h"
#include "EngineUtils.h"
#include "GameFramework/DefaultPhysicsVolume.h"
#include "Physics/PhysicsScene.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "GameFramework/WorldSettings.h"
#include "GameMapsSettings.h"
#include "MapFile.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "TickSchedule.h"
#include "Tickable.h"
#include "TimerManager.h"
#include "UObject/Package.h"
#include "UObject/UObjectHash.h"
#include "WorldPartition/WorldPartition.h"

DEFINE_LOG_CATEGORY_STATIC(LogWorld, Log, All);

FWorldProxy GWorld;

FWorldDelegates::FWorldInitializationEvent FWorldDelegates::OnPreWorldInitialization;
FWorldDelegates::FWorldInitializationEvent FWorldDelegates::OnPostWorldInitialization;
FWorldDelegates::FWorldEvent FWorldDelegates::OnPostWorldCreation;
FWorldDelegates::FWorldEvent FWorldDelegates::OnPreWorldFinishDestroy;
FWorldDelegates::FWorldEvent FWorldDelegates::OnWorldBeginTearDown;
FWorldDelegates::FWorldCleanupEvent FWorldDelegates::OnWorldCleanup;
FWorldDelegates::FWorldCleanupEvent FWorldDelegates::OnPostWorldCleanup;
FWorldDelegates::FOnWorldInitializedActors FWorldDelegates::OnWorldInitializedActors;
FWorldDelegates::FOnLevelChanged FWorldDelegates::LevelAddedToWorldPreBeginPlay;
FWorldDelegates::FOnLevelChanged FWorldDelegates::LevelAddedToWorld;
FWorldDelegates::FOnLevelChanged FWorldDelegates::PreLevelRemovedFromWorld;
FWorldDelegates::FOnLevelChanged FWorldDelegates::LevelRemovedFromWorld;
FWorldDelegates::FOnWorldTickStart FWorldDelegates::OnWorldTickStart;
FWorldDelegates::FOnWorldTickStart FWorldDelegates::OnWorldTickEnd;
FWorldDelegates::FOnWorldTickStart FWorldDelegates::OnWorldPostActorTick;
FWorldDelegates::FOnWorldTickStart FWorldDelegates::OnWorldPreActorTick;
FWorldDelegates::FGameInstanceEvent FWorldDelegates::OnStartGameInstance;

UWorld::UWorld(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
	, WorldType(EWorldType::None)
	, bInTick(false)
	, bIsTearingDown(false)
	, bIsWorldInitialized(false)
	, bShouldTick(true)
	, bIsLevelStreamingFrozen(false)
	, bMatchStarted(false)
	, TimerManager(MakeUnique<FTimerManager>())
	, TickSchedule(MakeShared<FTickSchedule>())
	, bActorsInitialized(false)
	, bBegunPlay(false)
	, bStartup(false)
{}

UWorld::~UWorld() = default;

void UWorld::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector) { Super::AddReferencedObjects(InThis, Collector); }

void UWorld::BeginDestroy()
{
	// Without this, GWorld would keep pointing at a world that is being destroyed.
	if (GWorld == this)
	{
		GWorld = nullptr;
	}
	Super::BeginDestroy();
}

// ---------------------------------------------------------------------------------------------------------------------
// Making and ending

UWorld* UWorld::CreateWorld(const EWorldType::Type InWorldType, bool bInformEngineOfWorld, FName WorldName, UPackage* InWorldPackage, bool bAddToRoot)
{
	static int32 NumMade = 0;
	// The counter advances only for worlds without a name, so the first of them is "Untitled_1" in
	// the package "/Temp/Untitled_1_0".
	const FString Name = WorldName.IsNone() ? FString::Printf(TEXT("Untitled_%d"), ++NumMade) : WorldName.ToString();
	UPackage* Package = InWorldPackage;
	// Does not run when the caller supplies a package. Otherwise it counts up to a free name: a
	// second world called "Arena" gets "/Temp/Arena_1" while "/Temp/Arena_0" exists.
	for (int32 Instance = 0; !Package; ++Instance)
	{
		const FString PackageName = FString::Printf(TEXT("/Temp/%s_%d"), *Name, Instance); // another world may have the same name
		Package = FindPackage(nullptr, *PackageName) ? nullptr : CreatePackage(*PackageName);
	}
	Package->SetPackageFlags(PKG_ContainsMap);

	UWorld* World = NewObject<UWorld>(Package, *Name);
	World->WorldType = InWorldType;
	World->PersistentLevel = NewObject<ULevel>(World, TEXT("PersistentLevel"));
	World->PersistentLevel->OwningWorld = World;
	// Puts the persistent level into Levels, the list that InitializeActorsForPlay and Tick walk.
	World->AddPersistentLevel();
	if (bAddToRoot)
	{
		// Keeps the world from being garbage collected until DestroyWorld takes it off the root.
		// Without it, the caller has to hold a reference.
		World->AddToRoot();
	}

	FActorSpawnParameters Params;
	Params.Name = TEXT("WorldSettings");
	// The settings actor must exist before InitWorld, which reads the game mode and the volume
	// class through it without a null test. AWorldSettings itself serves when there is no engine
	// or no configured class.
	World->PersistentLevel->SetWorldSettings(
		World->SpawnActor<AWorldSettings>(GEngine && GEngine->WorldSettingsClass ? *GEngine->WorldSettingsClass : AWorldSettings::StaticClass(), Params));
	FWorldDelegates::OnPostWorldCreation.Broadcast(World);
	World->InitWorld();
	return World;
}

// Returns null if the map file cannot be loaded, with OutError passed to the loader for the
// reason. The world is always rooted, so it needs DestroyWorld to be released. Unlike CreateWorld,
// this does not call InitWorld itself.
UWorld* UWorld::LoadWorld(const FString& MapPackageName, EWorldType::Type InWorldType, FString& OutError)
{
	const TSharedPtr<FMapFile> Map = FMapFile::Load(MapPackageName, OutError);
	if (!Map)
	{
		return nullptr;
	}
	// The prefix is removed first so that prefixes do not pile up. If "/Game/Maps/Start" is taken,
	// the next names tried are "/Game/Maps/UEDPIE_1_Start" and "/Game/Maps/UEDPIE_2_Start".
	const FString PlainName = RemovePIEPrefix(MapPackageName);
	FString PackageName = PlainName;
	for (int32 Instance = 1; FindPackage(nullptr, *PackageName); ++Instance)
	{
		PackageName = ConvertToPIEPackageName(PlainName, Instance); // another world has loaded the same map
	}
	UWorld* World = Map->MakeWorld(PackageName, InWorldType);
	World->AddToRoot();
	FWorldDelegates::OnPostWorldCreation.Broadcast(World);
	return World;
}

void UWorld::AddPersistentLevel()
{
	PersistentLevel->bIsVisible = true;
	Levels.Add(PersistentLevel);
}

void UWorld::InitWorld(const InitializationValues IVS)
{
	// A second call is reported and ignored; it would otherwise spawn another default volume and
	// initialise the subsystems again.
	if (!ensure(!bIsWorldInitialized))
	{
		return;
	}
	FWorldDelegates::OnPreWorldInitialization.Broadcast(this, IVS);
	if (IVS.DefaultGameMode)
	{
		GetWorldSettings()->DefaultGameMode = IVS.DefaultGameMode;
	}

	FActorSpawnParameters Params;
	Params.Name = TEXT("DefaultPhysicsVolume");
	// Transient, because the volume is made anew at each initialisation and must not be saved with
	// the map.
	Params.ObjectFlags = RF_Transient;
	const TSubclassOf<APhysicsVolume> VolumeClass = GetWorldSettings()->DefaultPhysicsVolumeClass;
	DefaultPhysicsVolume = SpawnActor<APhysicsVolume>(VolumeClass ? *VolumeClass : ADefaultPhysicsVolume::StaticClass(), Params);

	SubsystemCollection.Initialize(this);
	// A separate pass after Initialize has returned, so PostInitialize can rely on the other
	// subsystems being there.
	SubsystemCollection.ForEachSubsystem([](UWorldSubsystem* Subsystem) { Subsystem->PostInitialize(); });
	// Set before the broadcast, so handlers already see an initialised world.
	bIsWorldInitialized = true;
	FWorldDelegates::OnPostWorldInitialization.Broadcast(this, IVS);

	if (UWorldPartition* Partition = GetWorldPartition())
	{
		Partition->Initialize(this, FTransform::Identity);
	}
}

void UWorld::EndPlayOfAllActors(EEndPlayReason::Type Reason)
{
	for (FActorIterator It(this); It; ++It)
	{
		It->RouteEndPlay(Reason);
	}
}

void UWorld::CleanupWorld(bool bSessionEnded, bool bCleanupResources, UWorld* NewWorld)
{
	// Makes repeated calls harmless, which DestroyWorld depends on when the world has already been
	// cleaned up.
	if (!bIsWorldInitialized)
	{
		return;
	}
	// The flag is not cleared below, so the start of the teardown is announced only once for a
	// world.
	if (!bIsTearingDown)
	{
		bIsTearingDown = true;
		FWorldDelegates::OnWorldBeginTearDown.Broadcast(this);
	}
	// Actors end play first, while the subsystems and their registered components are still there
	// to be used.
	EndPlayOfAllActors(IsEngineExitRequested() ? EEndPlayReason::Quit : EEndPlayReason::LevelTransition); // ends the play of all actors that are still playing
	FWorldDelegates::OnWorldCleanup.Broadcast(this, bSessionEnded, bCleanupResources);

	if (UWorldPartition* Partition = GetWorldPartition())
	{
		Partition->Uninitialize();
	}
	SubsystemCollection.ForEachSubsystem(
		[this](UWorldSubsystem* Subsystem)
		{
			// A subsystem hears of the end only if play had begun. That is why bBegunPlay is
			// cleared further down and not before this loop.
			if (bBegunPlay)
			{
				Subsystem->OnWorldEndPlay(*this);
			}
		});
	SubsystemCollection.Deinitialize();
	for (FActorIterator It(this); It; ++It)
	{
		It->UnregisterAllComponents();
	}
	bIsWorldInitialized = false;
	bActorsInitialized = false;
	bBegunPlay = false;
	FWorldDelegates::OnPostWorldCleanup.Broadcast(this, bSessionEnded, bCleanupResources);
}

void UWorld::DestroyWorld(bool bInformEngineOfWorld, UWorld* NewWorld)
{
	// Does nothing if the world was cleaned up earlier; the release below happens in either case.
	CleanupWorld(true, true, NewWorld);
	FWorldDelegates::OnPreWorldFinishDestroy.Broadcast(this);
	RemoveFromRoot();

	// This world stays in memory until it is collected. Its packages are renamed, so that the next world of this map can use their names.
	for (const ULevelStreaming* Streaming : StreamingLevels)
	{
		// Entries may be null or have no loaded level; both are skipped.
		if (ULevel* Level = Streaming ? Streaming->GetLoadedLevel() : nullptr)
		{
			Level->Discard();
		}
	}
	PersistentLevel->Discard();
	// GWorld moves on only if it still refers to this world. NewWorld may be null, which leaves
	// GWorld empty.
	if (GWorld == this)
	{
		GWorld = NewWorld;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Identity

const FString UWorld::GetMapName() const { return FPackageName::GetShortName(GetOutermost()->GetName()); }

FString UWorld::RemovePIEPrefix(const FString& Source, int32* OutPIEInstanceID)
{
	// "/Game/Maps/UEDPIE_1_Start" is the package of a second world that was loaded from "/Game/Maps/Start".
	static const FString Prefix = TEXT("UEDPIE_");
	const int32 Begin = Source.Find(Prefix, ESearchCase::CaseSensitive);
	// In "/Game/Maps/UEDPIE_1_Start", Begin is 11, the search for the closing underscore starts at
	// 18 and End is 19.
	const int32 End = Begin == INDEX_NONE ? INDEX_NONE : Source.Find(TEXT("_"), ESearchCase::CaseSensitive, ESearchDir::FromStart, Begin + Prefix.Len());
	// What stands between the underscores must be a number. A map that is really called
	// "UEDPIE_Test_1" is returned unchanged, and OutPIEInstanceID is then not written.
	if (End == INDEX_NONE || !Source.Mid(Begin + Prefix.Len(), End - Begin - Prefix.Len()).IsNumeric())
	{
		return Source;
	}
	// Atoi stops at the underscore after the digits, so it can read straight from the source
	// string.
	if (OutPIEInstanceID)
	{
		*OutPIEInstanceID = FCString::Atoi(*Source + Begin + Prefix.Len());
	}
	// With the positions above, Left(11) gives "/Game/Maps/" and Mid(20) gives "Start".
	return Source.Left(Begin) + Source.Mid(End + 1);
}

// The reverse of RemovePIEPrefix: "/Game/Maps/Start" with 1 becomes "/Game/Maps/UEDPIE_1_Start". A
// prefix already in the name is not removed, so pass the plain name.
FString UWorld::ConvertToPIEPackageName(const FString& PackageName, int32 PIEInstanceID)
{
	return FString::Printf(TEXT("%s/UEDPIE_%d_%s"), *FPackageName::GetLongPackagePath(PackageName), PIEInstanceID, *FPackageName::GetShortName(PackageName));
}

ENetMode UWorld::GetNetMode() const { return NetDriver ? NetDriver->GetNetMode() : NetModeWithoutDriver; }

AWorldSettings* UWorld::GetWorldSettings(bool bCheckStreamingPersistent, bool bChecked) const
{
	return PersistentLevel ? PersistentLevel->GetWorldSettings(bChecked) : nullptr;
}

UWorldPartition* UWorld::GetWorldPartition() const
{
	// Asks for the settings unchecked, because a world may not have any yet; the result is then
	// null.
	const AWorldSettings* Settings = GetWorldSettings(false, false);
	return Settings ? Settings->GetWorldPartition() : nullptr;
}

float UWorld::GetGravityZ() const
{
	const AWorldSettings* Settings = GetWorldSettings(false, false);
	return Settings ? Settings->GetGravityZ() : GetDefaultGravityZ();
}

float UWorld::GetDefaultGravityZ() const
{
	// Read once, at the first call, and shared by all worlds, so later changes to the config have
	// no effect until a restart. The value -980 remains if the key is missing.
	static const float Gravity = []
	{
		float Value = -980.f;
		if (GConfig)
		{
			GConfig->GetFloat(TEXT("/Script/Engine.PhysicsSettings"), TEXT("DefaultGravityZ"), Value, GEngineIni);
		}
		return Value;
	}();
	return Gravity;
}

// Instances are made on first request and then reused, so one collection has one instance in a
// world.
UMaterialParameterCollectionInstance* UWorld::GetParameterCollectionInstance(const UMaterialParameterCollection* Collection) const
{
	for (UMaterialParameterCollectionInstance* Instance : ParameterCollectionInstances)
	{
		if (Instance->GetCollection() == Collection)
		{
			return Instance;
		}
	}
	if (!Collection)
	{
		return nullptr;
	}
	// The method is const for its callers, but the new instance needs a mutable world as its
	// outer.
	UWorld* This = const_cast<UWorld*>(this);
	UMaterialParameterCollectionInstance* Instance = NewObject<UMaterialParameterCollectionInstance>(This);
	Instance->SetCollection(const_cast<UMaterialParameterCollection*>(Collection), This);
	ParameterCollectionInstances.Add(Instance);
	return Instance;
}

// ---------------------------------------------------------------------------------------------------------------------
// Players

void UWorld::SetGameState(AGameStateBase* NewGameState) { GameState = NewGameState; }

APlayerController* UWorld::GetFirstPlayerController() const
{
	const FConstPlayerControllerIterator It = GetPlayerControllerIterator();
	return It ? It->Get() : nullptr;
}

ULocalPlayer* UWorld::GetFirstLocalPlayerFromController() const
{
	// Controllers of remote players have no local player, so the first entry of the list need not
	// be the answer.
	for (FConstPlayerControllerIterator It = GetPlayerControllerIterator(); It; ++It)
	{
		if (ULocalPlayer* Player = (*It)->GetLocalPlayer())
		{
			return Player;
		}
	}
	return nullptr;
}

void UWorld::AddController(AController* Controller)
{
	// Controllers of other kinds, such as those of AI, are ignored. AddUnique makes registering
	// twice harmless.
	if (APlayerController* PlayerController = Cast<APlayerController>(Controller))
	{
		PlayerControllerList.AddUnique(PlayerController);
	}
}

void UWorld::RemoveController(AController* Controller)
{
	if (APlayerController* PlayerController = Cast<APlayerController>(Controller))
	{
		PlayerControllerList.Remove(PlayerController);
	}
}

// Lets a player in: the game mode's Login provides the controller, which gets its network role and
// its player before PostLogin runs. A failure returns null.
APlayerController* UWorld::SpawnPlayActor(
	UPlayer* Player, ENetRole RemoteRole, const FURL& InURL, const FUniqueNetIdRepl& UniqueId, FString& Error, uint8 InNetPlayerIndex)
{
	Error.Empty();
	AGameModeBase* GameMode = GetAuthGameMode();
	if (!GameMode)
	{
		Error = TEXT("This world takes no players: it has no game mode");
		return nullptr;
	}
	APlayerController* Controller = GameMode->Login(Player, RemoteRole, InURL.Portal, InURL.GetOptionsText(), UniqueId, Error);
	if (!Controller)
	{
		UE_LOG(LogWorld, Warning, TEXT("Login failed: %s"), *Error);
		return nullptr;
	}
	Controller->NetPlayerIndex = InNetPlayerIndex;
	Controller->SetRole(ROLE_Authority);
	// A remote role of ROLE_None leaves the controller unreplicated, as for a player on this
	// machine. An autonomous proxy is one that a remote player steers.
	Controller->SetReplicates(RemoteRole != ROLE_None);
	if (RemoteRole == ROLE_AutonomousProxy)
	{
		Controller->SetAutonomousProxy(true);
	}
	// The player must be attached before PostLogin, so that the game mode meets a complete
	// controller.
	Controller->SetPlayer(Player);
	GameMode->PostLogin(Controller);
	return Controller;
}

void UWorld::AddPhysicsVolume(APhysicsVolume* Volume)
{
	// The default volume is reached through DefaultPhysicsVolume and stays out of this list.
	if (!Volume->IsA<ADefaultPhysicsVolume>())
	{
		NonDefaultPhysicsVolumeList.AddUnique(Volume);
	}
}

void UWorld::RemovePhysicsVolume(APhysicsVolume* Volume) { NonDefaultPhysicsVolumeList.Remove(Volume); }

// ---------------------------------------------------------------------------------------------------------------------
// Start

bool UWorld::SetGameMode(const FURL& InURL)
{
	// Runs only on a server and only until a mode exists. False can therefore mean that there was
	// nothing to do, not just that creation failed.
	if (IsServer() && !AuthorityGameMode && OwningGameInstance)
	{
		AuthorityGameMode = OwningGameInstance->CreateGameModeForURL(InURL, this);
		UE_CLOG(!AuthorityGameMode, LogWorld, Error, TEXT("Failed to spawn the game mode for %s"), *InURL.ToString());
		return AuthorityGameMode != nullptr;
	}
	return false;
}

// The flag alone is not enough: a persistent level without actors also counts as not initialised.
bool UWorld::AreActorsInitialized() const { return bActorsInitialized && PersistentLevel && PersistentLevel->Actors.Num() > 0; }

bool UWorld::HasBegunPlay() const { return bBegunPlay && PersistentLevel && PersistentLevel->Actors.Num() > 0; }

void UWorld::SetBegunPlay(bool bHasBegunPlay)
{
	// Setting the same value again does nothing, and only the change from false to true is
	// broadcast.
	if (bBegunPlay != bHasBegunPlay)
	{
		bBegunPlay = bHasBegunPlay;
		if (bBegunPlay)
		{
			OnWorldBeginPlay.Broadcast();
		}
	}
}

// Components are updated first, then the subsystems are told, and only then are the actors
// initialised, so each step finds the previous one finished. Calling it again repeats the steps
// outside the block below but does not initialise the actors twice.
void UWorld::InitializeActorsForPlay(const FURL& InURL, bool bResetTime)
{
	URL = InURL;
	if (bResetTime)
	{
		TimeSeconds = UnpausedTimeSeconds = RealTimeSeconds = AudioTimeSeconds = 0.0;
	}
	for (const TObjectPtr<ULevel>& Level : Levels)
	{
		Level->UpdateLevelComponents();
	}
	SubsystemCollection.ForEachSubsystem([this](UWorldSubsystem* Subsystem) { Subsystem->OnWorldComponentsUpdated(*this); });

	if (!AreActorsInitialized())
	{
		for (const TObjectPtr<ULevel>& Level : Levels)
		{
			Level->InitializeNetworkActors();
		}
		// From now on, actors are initialised when they are spawned.
		bStartup = true;
		bActorsInitialized = true;
		// The game mode is set up ahead of the other actors, so they can use it while they
		// initialise. For the map "/Game/Maps/Start" it receives the name "Start". An error is
		// logged, but the start goes on.
		if (AuthorityGameMode && !AuthorityGameMode->IsActorInitialized())
		{
			FString Error;
			AuthorityGameMode->InitGame(FPaths::GetBaseFilename(InURL.Map), InURL.GetOptionsText(), Error);
			UE_CLOG(!Error.IsEmpty(), LogWorld, Error, TEXT("InitGame of %s failed: %s"), *GetPathName(), *Error);
		}
		for (int32 Index = 0; Index < Levels.Num(); ++Index) // by index, because the game state may add levels that are always loaded
		{
			Levels[Index]->RouteActorInitialize();
		}
		bStartup = false;
	}
	FWorldDelegates::OnWorldInitializedActors.Broadcast({ this });
}

void UWorld::BeginPlay()
{
	// Subsystems begin before the game mode starts play. A world without a game mode, such as that
	// of a client, gets no StartPlay from here.
	SubsystemCollection.ForEachSubsystem([this](UWorldSubsystem* Subsystem) { Subsystem->OnWorldBeginPlay(*this); });
	if (AuthorityGameMode)
	{
		AuthorityGameMode->StartPlay();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Frames

bool UWorld::IsPaused() const
{
	const AWorldSettings* Settings = GetWorldSettings(false, false);
	// A pauser is not enough by itself: until TimeSeconds reaches PauseDelay, the world keeps
	// running, which also lets the clock get there.
	return Settings && Settings->GetPauserPlayerState() && TimeSeconds >= PauseDelay;
}

void UWorld::Tick(ELevelTick TickType, float DeltaSeconds)
{
	// A tick from within a tick is reported and refused; a world that is not initialised is
	// skipped silently.
	if (!ensure(!bInTick) || !bIsWorldInitialized)
	{
		return;
	}
	bInTick = true;
	FWorldDelegates::OnWorldTickStart.Broadcast(this, TickType, DeltaSeconds);
	// Incoming network data is handled before the actors tick, so they act on it in this frame.
	// TickFlush near the end sends what the frame has changed.
	if (NetDriver)
	{
		NetDriver->TickDispatch(DeltaSeconds);
	}

	// Read once, after the network data, and used for the whole frame, so a pause that begins
	// during the actors' ticks takes effect in the next one.
	const bool bPaused = IsPaused();
	RealTimeSeconds += DeltaSeconds;
	DeltaRealTimeSeconds = DeltaSeconds;
	// With DeltaSeconds 0.1 and a dilation of 0.5, FixupDeltaSeconds gets 0.05 and the real 0.1.
	// If it returns 0.05, real time grows by 0.1 and unpaused time by 0.05. TimeSeconds also grows
	// by 0.05, but stands still in a pause; audio time follows real time but stops likewise.
	DeltaTimeSeconds = GetWorldSettings()->FixupDeltaSeconds(DeltaSeconds * GetWorldSettings()->GetEffectiveTimeDilation(), DeltaSeconds);
	UnpausedTimeSeconds += DeltaTimeSeconds;
	if (!bPaused)
	{
		TimeSeconds += DeltaTimeSeconds;
		AudioTimeSeconds += DeltaSeconds;
	}

	// LEVELTICK_TimeOnly, or bShouldTick being off, stops the actors but not the clocks, the
	// streaming or the network.
	if (TickType != LEVELTICK_TimeOnly && bShouldTick)
	{
		FinishAsyncTrace();
		TickActors(TickType, DeltaTimeSeconds, bPaused);
		FWorldDelegates::OnWorldPostActorTick.Broadcast(this, TickType, DeltaTimeSeconds);
	}
	UpdateLevelStreaming();
	for (const TObjectPtr<ULevel>& Level : Levels)
	{
		Level->CompactActors();
	}
	if (NetDriver)
	{
		NetDriver->TickFlush(DeltaSeconds);
	}
	FWorldDelegates::OnWorldTickEnd.Broadcast(this, TickType, DeltaTimeSeconds);
	bInTick = false;
}

void UWorld::TickActors(ELevelTick TickType, float DeltaSeconds, bool bPaused)
{
	// In a pause the groups still run, but with a tick type that tells receivers so.
	const ELevelTick ActorTickType = bPaused ? LEVELTICK_PauseTick : TickType;
	const auto RunGroups = [this](int32 First, int32 Last)
	{
		// Both ends are included. TickGroup is set before each run, so code that is called from a
		// group can see which one is active.
		for (int32 Group = First; Group <= Last; ++Group)
		{
			TickGroup = static_cast<ETickingGroup>(Group);
			TickSchedule->RunGroup(TickGroup);
		}
	};

	if (!bPaused)
	{
		TimerManager->BeginFrame();
		LatentActionManager.BeginFrame();
	}
	FWorldDelegates::OnWorldPreActorTick.Broadcast(this, TickType, DeltaSeconds);
	TickSchedule->BeginFrame(DeltaSeconds, ActorTickType, bPaused);
	// Actors that move before physics feed the simulation of this frame, and the groups from
	// TG_EndPhysics on see its result. Moving the simulation out of this gap would make one side
	// work with old positions.
	RunGroups(TG_PrePhysics, TG_DuringPhysics);
	if (PhysicsScene && !bPaused)
	{
		PhysicsScene->Simulate(DeltaSeconds, GetGravityZ());
	}
	RunGroups(TG_EndPhysics, TG_PostPhysics);
	if (!bPaused)
	{
		// Latent actions and timers advance after physics, by game time, and stand still in a
		// pause.
		LatentActionManager.ProcessLatentActions(nullptr, DeltaSeconds);
		TimerManager->Tick(DeltaSeconds);
	}
	// Called in a pause too; the objects are given bPaused and the tick type.
	FTickableGameObject::TickObjects(this, TickType, bPaused, DeltaSeconds);
	// Cameras follow once actors, physics and timers have moved things. The late groups after this
	// can then use the camera of the current frame.
	for (FConstPlayerControllerIterator It = GetPlayerControllerIterator(); It; ++It)
	{
		(*It)->UpdateCameraManager(DeltaSeconds);
	}
	RunGroups(TG_PostUpdateWork, TG_LastDemotable);
	TickSchedule->EndFrame();
	// Marks that no group is running between frames.
	TickGroup = TG_NewlySpawned;
}

// ---------------------------------------------------------------------------------------------------------------------
// Travel

/** Returns whether the engine can open a URL as the next world of a server. If not, gives the reason. */
static bool CanOpenAsServer(const FURL& URL, FString& OutError)
{
	if (!URL.Valid || !URL.IsLocalInternal())
	{
		OutError = FString::Printf(TEXT("A server opens only maps of its own, without a host or a protocol, and not %s"), *URL.ToString());
		return false;
	}
	// The "game" option may hold a short name, which the settings turn into a class name. Without
	// the option the name may be empty, and the class check is skipped.
	const FString GameMode = UGameMapsSettings::GetGameModeForName(URL.GetOption(TEXT("game"), TEXT("")));
	if (!GameMode.IsEmpty() && !StaticLoadClass(AGameModeBase::StaticClass(), nullptr, *GameMode))
	{
		OutError = FString::Printf(TEXT("There is no game mode '%s'"), *GameMode); // Another one would begin a new session.
		return false;
	}
	// A copy, because the call below rewrites its argument.
	FString Map = URL.Map;
	GEngine->MakeSureMapNameIsValid(Map); // turns a short name into that of the package
	// An empty map passes without a file check. Otherwise IsMap decides and is given OutError for
	// the reason.
	return URL.Map.IsEmpty() || FMapFile::IsMap(Map, OutError);
}

// Checks the request and records it in NextURL; the switch itself does not happen here. No field
// is set until all checks have passed, so a refused travel leaves the current session as it was.
bool UWorld::ServerTravel(const FString& InURL, bool bAbsolute, bool bShouldSkipGameNotify)
{
	// NextURL doubles as the sign of a travel under way, so a second request cannot replace the
	// first.
	if (!NextURL.IsEmpty())
	{
		UE_LOG(LogWorld, Error, TEXT("The server is already on its way to %s"), *NextURL);
		return false;
	}
	// The players leave as soon as the travel begins, and the game mode lets nobody play any more.
	const FWorldContext* const Context = GEngine->GetWorldContextFromWorld(this);
	FString Error;
	// Relative text is completed from the last URL: "?listen" after "/Game/Maps/Start" checks that
	// same map with the option added. Without a context there is no base, and the defaults apply.
	if (!CanOpenAsServer(FURL(Context ? &Context->LastURL : nullptr, *InURL, bAbsolute ? TRAVEL_Absolute : TRAVEL_Relative), Error))
	{
		UE_LOG(LogWorld, Error, TEXT("The server does not travel: %s"), *Error);
		return false;
	}
	AGameModeBase* GameMode = GetAuthGameMode();
	// The game mode may still refuse, but it is asked only about a URL that can be opened.
	if (GameMode && !GameMode->CanServerTravel(InURL, bAbsolute))
	{
		return false;
	}
	NextTravelType = bAbsolute ? TRAVEL_Absolute : TRAVEL_Relative;
	NextURL = InURL;
	NextSwitchCountdown = 0.f;
	// The travel is recorded before the game mode is told, so it finds NextURL already set.
	// Skipping the notice does not cancel the travel.
	if (GameMode && !bShouldSkipGameNotify)
	{
		GameMode->ProcessServerTravel(InURL, bAbsolute);
	}
	return true;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(World)
