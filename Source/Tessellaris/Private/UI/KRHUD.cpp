#include "UI/KRHUD.h"

#include "Character/KRCharacterBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCrosshairState)
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRHUD)

void AKRHUD::BeginPlay()
{
	Super::BeginPlay();
	mGameUI = CreateWidget<UKRGameUI>( GetWorld(), mGameUIClass.LoadSynchronous() );
	if( mGameUI )
	{
		mGameUI->AddToViewport();
		SetBaseUI( mGameUI ); // The game UI has not found this HUD, which the controller gets only when it has begun play.
	}
}

AKRHUD* AKRHUD::GetOfLocalPawn( const APawn& pawn )
{
	const APlayerController* const Controller = Cast<APlayerController>( pawn.GetController() );
	return Controller && Controller->IsLocalController() ? Controller->GetHUD<AKRHUD>() : nullptr;
}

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

void AKRHUD::AddPawnHUD( TSubclassOf<UUserWidget> widgetClass, APawn* pawn )
{
	const APlayerController* const Controller = GetOwningPlayerController();
	if( !IsValid( mGameUI ) || ( pawn && ( !Controller || Controller->GetPawn() != pawn ) ) )
	{
		GetWorldTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( this,
			[ this, widgetClass, WeakPawn = MakeWeakObjectPtr( pawn ), HadPawn = pawn != nullptr ]
			{
				// The request of a pawn that is gone cannot be met any more.
				if( WeakPawn.IsValid() || !HadPawn )
				{
					AddPawnHUD( widgetClass, WeakPawn.Get() );
				}
			} ) );
		return;
	}
	mPawnHUD = CreateWidget<UUserWidget>( GetOwningPlayerController(), widgetClass );
	mGameUI->AddPawnHUD( mPawnHUD );
}

void AKRHUD::UpdateCrosshairState_Implementation( AKRCharacterPlayer* player )
{
	mCrosshairState = player ? player->GetActiveCrosshairState() : ECrosshairState::ECS_Default;
}

bool AKRHUD::IsInTavriMode( const APawn& pawn )
{
	const AKRHUD* const HUD = GetOfLocalPawn( pawn );
	return HUD && HUD->GetTavriMode();
}
