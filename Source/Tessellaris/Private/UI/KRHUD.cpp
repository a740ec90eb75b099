/*
 * Owns the player's on-screen widgets and decides what the crosshair looks like. BeginPlay creates
 * the game UI, to which widget requests and the pawn's HUD are passed on; the respawn screen and
 * the cheat board are separate layers above it. The setters for crosshair and visibility store
 * their value and end in UpdateCrosshair, which broadcasts the result instead of drawing it.
 * EndPlay undoes what would outlive the HUD, such as the binding to the global resize event.
 */
#include "UI/KRHUD.h"

#include "Character/KRCharacterBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/InputComponent.h"
#include "Debug/KRCheatBoardWidget.h"
#include "Debug/KRCheatManager.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Internationalization/Internationalization.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Player/KRPlayerController.h"
#include "Representation/KRActorRepresentationManager.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "UObject/ConstructorHelpers.h"
#include "UObject/StrongObjectPtr.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrosshairState )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHUD )

namespace HUDLayers
{
	// The Z-orders in the viewport.
	constexpr int32 GameUI = 0;
	constexpr int32 RespawnUI = 1;
	constexpr int32 CheatBoard = 10;
}

// The dismantle and build crosshairs get no texture here. While they have none, UpdateCrosshair
// falls back to the default one.
AKRHUD::AKRHUD()
{
	const ConstructorHelpers::FObjectFinder<UTexture2D> Crosshair( TEXT( "/Game/FirstPerson/Textures/FirstPersonCrosshair.FirstPersonCrosshair" ) );
	mDefaultCrosshair = Crosshair.Object;
	mPickupCrosshair = Crosshair.Object;
	mVehicleCrosshair = Crosshair.Object;
	mWeaponCrosshair = Crosshair.Object;
	mWorkbenchCrosshair = Crosshair.Object;
	mGeneralCrosshair = Crosshair.Object;
}

void AKRHUD::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( GetOwningPlayerController() );
	// The controller may already be respawning when its HUD is created, so the screen is also
	// opened from here, ahead of BeginPlay.
	if( Controller && Controller->IsRespawning() )
	{
		ShowRespawnUI();
	}
}

void AKRHUD::BeginPlay()
{
	Super::BeginPlay();
	// The custom crosshair shows the default texture until somebody sets another.
	mCustomCrosshair = mDefaultCrosshair;
	mCrosshairState = ECrosshairState::ECS_Default;

	mGameUI = Cast<UKRGameUI>( CreateOwnWidget( mGameUIClass ) );
	if( mGameUI )
	{
		mGameUI->AddToViewport( HUDLayers::GameUI );
		SetBaseUI( mGameUI ); // The game UI has not found this HUD, which the controller gets only when it has begun play.
	}
	UpdateCrosshair();

	// The binds wait until the representation manager is ready, which may be after BeginPlay has
	// returned.
	UKRWhenReady::Call( this, [ this ]( AKRActorRepresentationManager& ) { OnSetupBinds(); } );
	RegisterCardinalCompassDirections();
	// This event is static and outlives the HUD, so EndPlay has to remove the binding.
	FViewport::ViewportResizedEvent.AddUObject( this, &AKRHUD::OnViewportResized );
}

void AKRHUD::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// The local copy keeps the board alive during the call, even if closing it clears the member.
	if( const TSharedPtr<SKRCheatBoardWidget> OpenBoard = mCheatBoardWidget )
	{
		OpenBoard->CloseCheatBoard(); // Otherwise the player's next world would get no input.
		mCheatBoardWidget.Reset(); // It keeps objects of the world alive, this HUD among them.
	}
	FViewport::ViewportResizedEvent.RemoveAll( this );
	FInternationalization::Get().OnCultureChanged().RemoveAll( this );
}

void AKRHUD::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	UpdateCompassData( deltaSeconds );
}

void AKRHUD::OnViewportResized( FViewport* viewport, uint32 id ) { OnViewportResizedEvent(); }

void AKRHUD::OnViewportResizedEvent_Implementation() {}

// Gives null for a pawn without a player controller, for one controlled from another machine, and
// if the HUD is of another class.
AKRHUD* AKRHUD::GetOfLocalPawn( const APawn& pawn )
{
	const APlayerController* const Controller = Cast<APlayerController>( pawn.GetController() );
	return Controller && Controller->IsLocalController() ? Controller->GetHUD<AKRHUD>() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Widgets

UUserWidget* AKRHUD::CreateOwnWidget( const TSoftClassPtr<UUserWidget>& widgetClass ) const
{
	UClass* const WidgetClass = widgetClass.LoadSynchronous();
	return WidgetClass ? CreateWidget<UUserWidget>( GetWorld(), WidgetClass ) : nullptr;
}

// Hands out one shared instance per class if the widget supports caching, otherwise a new one each
// time. A cached widget is pointed at the new object, so an earlier holder sees the change too.
// The lookup uses the exact class, which must not be null.
UKRInteractWidget* AKRHUD::RequestInteractWidget( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject )
{
	check( widgetClass );
	const TObjectPtr<UUserWidget>* const Cached = mCachedWidgets.Find( *widgetClass );
	UKRInteractWidget* const Widget = Cached ? Cast<UKRInteractWidget>( *Cached ) : CreateWidget<UKRInteractWidget>( GetOwningPlayerController(), widgetClass );
	if( !Widget )
	{
		return nullptr;
	}
	if( !Cached && Widget->GetSupportsCaching() )
	{
		mCachedWidgets.Add( *widgetClass, Widget );
	}
	Widget->mInteractObject = interactObject;
	return Widget;
}

UUserWidget* AKRHUD::RequestWidget( TSubclassOf<UUserWidget> widgetClass ) { return IsValid( mGameUI ) ? mGameUI->RequestWidget( widgetClass ) : nullptr; }

void AKRHUD::ReleaseWidget( UUserWidget* widget )
{
	if( IsValid( mGameUI ) )
	{
		mGameUI->ReleaseWidget( widget );
	}
}

// Puts the pawn's widget into the game UI, or tries again each tick until the game UI exists and
// the controller possesses the pawn. A null pawn means that the request is tied to none and only
// needs the game UI.
void AKRHUD::AddPawnHUD( TSubclassOf<UUserWidget> widgetClass, APawn* pawn )
{
	const APlayerController* const Controller = GetOwningPlayerController();
	if( !IsValid( mGameUI ) || ( pawn && ( !Controller || Controller->GetPawn() != pawn ) ) )
	{
		GetWorldTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( this,
			[ this, WidgetClass = TStrongObjectPtr<UClass>( widgetClass.Get() ), WeakPawn = MakeWeakObjectPtr( pawn ), HadPawn = pawn != nullptr ]
			{
				// The request of a pawn that is gone cannot be met any more.
				if( WeakPawn.IsValid() || !HadPawn )
				{
					AddPawnHUD( WidgetClass.Get(), WeakPawn.Get() );
				}
			} ) );
		return;
	}
	mPawnHUD = CreateWidget<UUserWidget>( GetOwningPlayerController(), widgetClass );
	mGameUI->AddPawnHUD( mPawnHUD );
}

// Opens the respawn screen and blocks the player's input until CloseRespawnUI. Without a
// configured class neither happens, but if only creating the widget fails, input is still blocked.
// A repeated call replaces both the widget and the input component.
void AKRHUD::ShowRespawnUI()
{
	if( mRespawnUIClass.IsNull() )
	{
		return;
	}
	if( mRespawnUI )
	{
		mRespawnUI->RemoveFromParent(); // Nobody could close this one any more.
	}
	mRespawnUI = CreateOwnWidget( mRespawnUIClass );
	if( mRespawnUI )
	{
		mRespawnUI->AddToViewport( HUDLayers::RespawnUI );
	}

	if( APlayerController* const Controller = GetOwningPlayerController() )
	{
		// The new component reuses a fixed name under the same outer, so the old one must be off
		// the controller's stack and destroyed first.
		if( mRespawnInputComponent )
		{
			Controller->PopInputComponent( mRespawnInputComponent );
			mRespawnInputComponent->DestroyComponent();
		}
		mRespawnInputComponent = NewObject<UInputComponent>( this, TEXT( "RespawnInputComponent" ) );
		// Components below this one on the input stack get no input while it is pushed.
		mRespawnInputComponent->bBlockInput = true;
		Controller->PushInputComponent( mRespawnInputComponent );
		UE_LOG( LogGame, Verbose, TEXT( "%s: Adding Blocking player input component for respawn." ),
			Controller->HasAuthority() ? TEXT( "Server" ) : TEXT( "Client" ) );
	}
}

// Can be called when nothing is open, since widget and input component are checked separately.
void AKRHUD::CloseRespawnUI()
{
	if( mRespawnUI )
	{
		mRespawnUI->RemoveFromParent();
		mRespawnUI = nullptr;
	}
	APlayerController* const Controller = GetOwningPlayerController();
	// Without a controller there is no stack to pop from, so the component is kept for a later
	// call.
	if( mRespawnInputComponent && Controller )
	{
		Controller->PopInputComponent( mRespawnInputComponent );
		mRespawnInputComponent->DestroyComponent();
		mRespawnInputComponent = nullptr;
		UE_LOG( LogGame, Verbose, TEXT( "%s: Removing Blocking player input for respawn." ), Controller->HasAuthority() ? TEXT( "Server" ) : TEXT( "Client" ) );
	}
}

// Closes the board if it is open, otherwise opens it. Opening needs a local player with a viewport
// and the replicated cheat manager; if one is missing, nothing happens.
void AKRHUD::ToggleCheatBoard()
{
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( GetOwningPlayerController() );
	const ULocalPlayer* const LocalPlayer = Controller ? Controller->GetLocalPlayer() : nullptr;
	UGameViewportClient* const Viewport = LocalPlayer ? LocalPlayer->ViewportClient.Get() : nullptr;
	if( !Viewport )
	{
		return;
	}
	if( const TSharedPtr<SKRCheatBoardWidget> OpenBoard = mCheatBoardWidget )
	{
		OpenBoard->CloseCheatBoard();
	}
	else if( UKRCheatManager* const Cheats = Controller->GetReplicatedCheatManager() )
	{
		mCheatBoardWidget = SNew( SKRCheatBoardWidget ).CheatManager( Cheats );
		Viewport->AddViewportWidgetContent( mCheatBoardWidget.ToSharedRef(), HUDLayers::CheatBoard );
		Controller->SetShowMouseCursor( true );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The modes that hide the HUD

void AKRHUD::SetTavriMode( bool hideHUD )
{
	mTavriMode = hideHUD;
	// This setter, the two below and SetForceHideCrossHair write the same flag, so the latest call
	// decides it.
	mForceHideCrosshair = hideHUD;
	mOnTavriModeChanged.Broadcast( hideHUD );
	UpdateCrosshair();
}

void AKRHUD::SetPartialTavriMode( bool hideHUD )
{
	mPartialTavriMode = hideHUD;
	mForceHideCrosshair = hideHUD;
	mOnPartialTavriModeChanged.Broadcast( hideHUD );
	UpdateCrosshair();
}

void AKRHUD::SetHiddenHUDMode( bool hideHUD )
{
	mHiddenHUDMode = hideHUD;
	mForceHideCrosshair = hideHUD;
	mOnHiddenHUDModeChanged.Broadcast( hideHUD );
	UpdateCrosshair();
}

// Unlike the modes above, this leaves mForceHideCrosshair alone.
void AKRHUD::SetHUDVisibility( bool hudVisibility )
{
	mHUDVisibility = hudVisibility;
	mOnHUDVisibilityChanged.Broadcast( hudVisibility );
	UpdateCrosshair();
}

bool AKRHUD::IsInTavriMode( const APawn& pawn )
{
	const AKRHUD* const HUD = GetOfLocalPawn( pawn );
	return HUD && HUD->GetTavriMode();
}

// ---------------------------------------------------------------------------------------------------------------------
// The crosshair

void AKRHUD::SetCrosshairState( ECrosshairState state )
{
	mCrosshairState = state;
	UpdateCrosshair();
}

// Without a player the state returns to the default.
void AKRHUD::UpdateCrosshairState_Implementation( AKRCharacterPlayer* player )
{
	SetCrosshairState( player ? player->GetActiveCrosshairState() : ECrosshairState::ECS_Default );
}

void AKRHUD::UpdateCrosshairColorState_Implementation( FLinearColor newColor )
{
	// The color is kept in any state but shows only in the custom one.
	mCrosshairColor = newColor;
	UpdateCrosshair();
}

void AKRHUD::SetCrustomCrosshairTexture_Implementation( UTexture2D* newTexture )
{
	mCustomCrosshair = newTexture;
	UpdateCrosshair();
}

void AKRHUD::SetShowCrossHair( bool showCrosshair )
{
	mShowCrosshair = showCrosshair;
	UpdateCrosshair();
}

void AKRHUD::SetForceHideCrossHair( bool forceHide )
{
	mForceHideCrosshair = forceHide;
	UpdateCrosshair();
}

// The weapon state has no case of its own, because UpdateCrosshair does not ask for a texture
// then.
UTexture2D* AKRHUD::GetCrosshairTexture() const
{
	switch( mCrosshairState )
	{
	case ECrosshairState::ECS_GeneralUse: return mGeneralCrosshair;
	case ECrosshairState::ECS_PickUp: return mPickupCrosshair;
	case ECrosshairState::ECS_Vehicle: return mVehicleCrosshair;
	case ECrosshairState::ECS_Workbench: return mWorkbenchCrosshair;
	case ECrosshairState::ECS_Dismantle: return mDismantleCrosshair;
	case ECrosshairState::ECS_Build: return mBuildCrosshair;
	case ECrosshairState::ECS_Custom: return mCustomCrosshair;
	default: return mDefaultCrosshair;
	}
}

// Works out visibility, texture and color from the stored state and sends them to the listeners,
// so it must run after each change to one of them. In the build state without a build texture, for
// example, they get the default texture in white.
void AKRHUD::UpdateCrosshair()
{
	UTexture2D* Texture = nullptr;
	// A weapon draws its own crosshair.
	if( mCrosshairState != ECrosshairState::ECS_Weapon )
	{
		Texture = GetCrosshairTexture();
		Texture = Texture ? Texture : mDefaultCrosshair.Get();
	}
	// The weapon state leaves the texture null, which makes the crosshair invisible here whatever
	// the other flags say.
	const bool IsVisible = GetShowCrosshair() && IsValid( Texture );
	const FLinearColor Color = mCrosshairState == ECrosshairState::ECS_Custom ? mCrosshairColor : FLinearColor::White;
	mOnCrosshairUpdated.Broadcast( IsVisible, Texture, Color );
	UE_LOG( LogHUD, Verbose, TEXT( "OnCrosshairUpdated: %d - %s - %s" ), int32( IsVisible ), *GetNameSafe( Texture ), *Color.ToString() );
}
