/*
 * Lists the widget and pixel signs of the world and, without authority, decides which widget signs
 * ask the server for their data first. A sign that is added or reported dirty enters a queue once;
 * each tick sorts that queue by distance to the camera and sends the nearest signs in one request,
 * unless an earlier request is still pending. Widget signs with the same key share a preset, which
 * lives until its last owner is resolved as removed. Pixel signs are grouped by whole pixel size,
 * with one instance manager for each size, and all managers sit on one spawned actor.
 */
#include "Signs/KRSignSubsystem.h"

#include "Buildables/KRBuildablePixelSign.h"
#include "Buildables/KRBuildableWidgetSign.h"
#include "Camera/PlayerCameraManager.h"
#include "Components/WidgetComponent.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/PlayerController.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Signs/KRSignDataRemoteCallObject.h"
#include "Signs/KRSignPixelInstanceManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignSubsystem )

static TAutoConsoleVariable<float> CVarMaxSignRequestNum(
	TEXT( "KR.Signs.MaxRequestNum" ), 10.f, TEXT( "Set the max number of signs that can request data in a given data request RPC." ) );

AKRSignSubsystem::AKRSignSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	// Sorting and requesting happen in Tick, so this interval also limits requests to about two a
	// second.
	PrimaryActorTick.TickInterval = 0.5f;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	// The widget components of the presets are attached to this actor, and a hidden one would not draw them.
	SetHidden( false );
}

AKRSignSubsystem* AKRSignSubsystem::Get( UWorld* world ) { return GetSignSubsystem( world ); }

AKRSignSubsystem* AKRSignSubsystem::GetSignSubsystem( const UObject* worldContext )
{
	const UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	// Only a missing world or game state is logged. The lookup itself is that of Find, which
	// callers can use directly when they don't want this message.
	UE_CLOG( !World || !World->GetGameState<AKRGameState>(), LogGame, Error, TEXT( "No Sign subsystem found!" ) );
	return Find( worldContext );
}

AKRSignSubsystem* AKRSignSubsystem::Find( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mSignSubsystem ); }

void AKRSignSubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		AddEarlySigns();
	}
}

void AKRSignSubsystem::AddEarlySigns()
{
	// Signs find the subsystem through the game state, whose reference to it may be resolved later than it begins play.
	UKRWhenReady::Call( this,
		[ this ]( AKRGameState&, AKRSignSubsystem& )
		{
			for( TActorIterator<AKRBuildableWidgetSign> It( GetWorld() ); It; ++It )
			{
				// The sweep may meet signs that were added before it ran. The flags on the sign
				// keep it from being listed or queued twice.
				AddWidgetSign( *It );
			}
			for( TActorIterator<AKRBuildablePixelSign> It( GetWorld() ); It; ++It )
			{
				// AddPixelSign at once files a sign under its pixel size and shows its stored
				// colors, so only signs that have begun play are handed to it here.
				if( It->HasActorBegunPlay() )
				{
					AddPixelSign( *It );
				}
			}
		} );
}

// --- Widget signs ---

void AKRSignSubsystem::AddWidgetSign( AKRBuildableWidgetSign* sign )
{
	// The flag on the sign spares a search through the list. A sign that is already listed is
	// still marked dirty below.
	if( !sign->mIsListedInSubsystem )
	{
		sign->mIsListedInSubsystem = true;
		mAllWidgetSigns.Add( sign );
	}
	NotifySignDataDirty( sign );
}

void AKRSignSubsystem::RemoveWidgetSign( AKRBuildableWidgetSign* sign )
{
	// An entry in the request queue is not taken out here; UpdateAndSortPendingSigns drops it once
	// the sign is no longer valid.
	sign->mIsListedInSubsystem = false;
	mAllWidgetSigns.Remove( sign );
}

void AKRSignSubsystem::NotifySignDataDirty( AKRBuildableWidgetSign* sign )
{
	// The flag keeps a sign in the queue at most once, however often its data changes.
	// RequestNearestSigns clears it, after which the sign can be queued again.
	if( !HasAuthority() && !sign->mIsQueuedForRequest )
	{
		sign->mIsQueuedForRequest = true;
		mPendingSortedSigns.Add( { .Sign = sign } );
	}
}

void AKRSignSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( HasAuthority() || mHasPendingDataRequest )
	{
		return;
	}
	// Until the client has its subsystems, signs simply gather in the queue and none of them is
	// lost.
	if( const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>(); GameState && GameState->AreClientSubsystemsValid() )
	{
		UpdateAndSortPendingSigns();
		RequestNearestSigns();
	}
}

void AKRSignSubsystem::UpdateAndSortPendingSigns()
{
	// This has to come first: the distance loop below and the request after it use the sign of
	// each entry without a check.
	mPendingSortedSigns.RemoveAll( []( const FSortedPendingSign& entry ) { return !IsValid( entry.Sign ); } );

	// Without a camera the entries keep the distances they had, and the sort still runs on those.
	if( const APlayerController* const Controller = GetWorld()->GetFirstPlayerController(); Controller && Controller->PlayerCameraManager )
	{
		const FVector Camera = Controller->PlayerCameraManager->GetCameraLocation();
		for( FSortedPendingSign& Entry : mPendingSortedSigns )
		{
			Entry.DistanceSq = static_cast<float>( FVector::DistSquared( Camera, Entry.Sign->GetActorLocation() ) );
		}
	}
	mPendingSortedSigns.Sort( []( const FSortedPendingSign& a, const FSortedPendingSign& b ) { return a.DistanceSq < b.DistanceSq; } );
}

void AKRSignSubsystem::RequestNearestSigns()
{
	// Capping the limit at the queue length keeps the index below within the array. An empty queue
	// or a limit of zero or less gives no request.
	const float Limit = FMath::Min( CVarMaxSignRequestNum.GetValueOnGameThread(), static_cast<float>( mPendingSortedSigns.Num() ) );
	UKRSignDataRemoteCallObject* const RemoteCalls = Limit > 0.f ? UKRRemoteCallObject::GetOfFirstPlayer<UKRSignDataRemoteCallObject>( GetWorld() ) : nullptr;
	// The queue and the flags are untouched so far, so the next tick tries again with the same
	// signs.
	if( !RemoteCalls )
	{
		return;
	}

	// A limit with a fraction asks for one sign more than it takes off the queue.
	const int32 NumAsked = FMath::CeilToInt32( Limit );
	// With a limit of 2.5 and enough signs waiting, three are asked for and two leave the queue;
	// the third is asked for again next time. A limit of 0.5 asks for one sign, and the minimum of
	// 1 takes that one off.
	const int32 NumDequeued = FMath::Max( FMath::FloorToInt32( Limit ), 1 );
	FSignRPC_Data Request;
	for( int32 Index = 0; Index < NumAsked; ++Index )
	{
		AKRBuildableWidgetSign* const Sign = mPendingSortedSigns[ Index ].Sign;
		// The flag has to match the queue: a sign that leaves it must be free to queue again, and
		// one that stays must not be added a second time.
		Sign->mIsQueuedForRequest = Index >= NumDequeued;
		Request.Signs.Add( Sign );
	}
	mPendingSortedSigns.RemoveAt( 0, NumDequeued );

	// While this is set, Tick returns before it touches the queue, and signs that turn dirty
	// meanwhile wait there.
	mHasPendingDataRequest = true;
	RemoteCalls->Server_RequestSignData( Request );
}

// --- Presets ---

bool AKRSignSubsystem::DoesSamePresetExists( uint32 key, FMappedSignData*& out_preset )
{
	// The pointer leads into the map itself, so adding or removing a preset can invalidate it. Use
	// it before either happens.
	out_preset = mUniqueSignToRenderTargetSetup.Find( key );
	return out_preset != nullptr;
}

void AKRSignSubsystem::RegisterNewPreset(
	AKRBuildableWidgetSign* sign, uint32 key, UWidgetComponent* widgetComponent, UMaterialInstanceDynamic* materialInstance )
{
	// Adding under a key that exists would replace the preset along with its owners, so ask
	// DoesSamePresetExists first. The first owner goes in at once because ResolveRemoved reads
	// Owners[ 0 ] without checking for an empty list.
	mUniqueSignToRenderTargetSetup.Add( key, { .mMaterialInstance = materialInstance, .mRootWidgetComponent = widgetComponent } ).Owners.Add( sign );
}

void AKRSignSubsystem::SetNewRenderTarget( uint32 key, UTextureRenderTarget2D* renderTarget, TFunctionRef<void()> completion )
{
	if( mUniqueSignToRenderTargetSetup.Contains( key ) )
	{
		// The callback runs before this returns, or not at all if the key has no preset. A
		// TFunctionRef does not own its target and must not be stored.
		completion();
	}
}

UWidgetComponent* AKRSignSubsystem::GetWidgetByGUID( uint32 key ) const
{
	const FMappedSignData* const Preset = mUniqueSignToRenderTargetSetup.Find( key );
	return Preset ? Preset->mRootWidgetComponent.Get() : nullptr;
}

void AKRSignSubsystem::ResolveRemoved( AKRBuildableWidgetSign* sign, uint32 key )
{
	FMappedSignData* const Preset = mUniqueSignToRenderTargetSetup.Find( key );
	if( !Preset )
	{
		return;
	}
	// Removing the first owner moves the last one to the front, so A, B, C becomes C, B. Removing
	// B instead keeps the order and leaves A, C.
	if( Preset->Owners[ 0 ] == sign )
	{
		Preset->Owners.RemoveAtSwap( 0 );
	}
	else
	{
		Preset->Owners.Remove( sign );
	}

	if( Preset->Owners.IsEmpty() )
	{
		if( IsValid( Preset->mRootWidgetComponent ) )
		{
			Preset->mRootWidgetComponent->DestroyComponent();
		}
		// Preset points into this map and is dangling after this line.
		mUniqueSignToRenderTargetSetup.Remove( key );
	}
}

// --- Pixel signs ---

void AKRSignSubsystem::AddPixelSign( AKRBuildablePixelSign* sign )
{
	// A sign that is added twice would otherwise be handed to its manager twice.
	if( sign && !mAllPixelSigns.Contains( sign ) )
	{
		mAllPixelSigns.Add( sign );
		// The size is cut to a whole number, so signs of 8.0 and 8.9 share the manager with key 8.
		// RemovePixelSign computes the key again, so a sign's size must stay within the same whole
		// number while it is listed.
		FindOrCreatePixelInstanceManager( FMath::TruncToInt32( sign->GetPixelSize() ) ).AddPixelSign( sign );
		// The colors come last, when the manager has already taken the sign in.
		sign->ShowStoredColors();
	}
}

void AKRSignSubsystem::RemovePixelSign( AKRBuildablePixelSign* sign )
{
	// FindRef gives null for a size that has no manager, and then only the list below changes.
	if( UKRSignPixelInstanceManager* const Manager = mPixelInstanceManagerMap.FindRef( FMath::TruncToInt32( sign->GetPixelSize() ) ) )
	{
		Manager->RemovePixelSign( sign->GetSignHandle() );
	}
	mAllPixelSigns.Remove( sign );
}

UKRSignPixelInstanceManager& AKRSignSubsystem::FindOrCreatePixelInstanceManager( int32 sizeKey )
{
	if( UKRSignPixelInstanceManager* const Existing = mPixelInstanceManagerMap.FindRef( sizeKey ) )
	{
		return *Existing;
	}
	if( !mSignPixelInstanceActor )
	{
		mSignPixelInstanceActor = GetWorld()->SpawnActor<AActor>();
	}

	UKRSignPixelInstanceManager* const Manager = NewObject<UKRSignPixelInstanceManager>( mSignPixelInstanceActor );
	Manager->SetupAttachment( mSignPixelInstanceActor->GetRootComponent() );
	// A component made at runtime takes no part in the world until it is registered.
	Manager->RegisterComponent();
	mPixelInstanceManagerMap.Add( sizeKey, Manager );
	return *Manager;
}
