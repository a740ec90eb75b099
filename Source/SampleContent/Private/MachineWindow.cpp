/*
 * Ties a machine's window to the right to use the machine. Opening the window asks the server for
 * that use, each tick checks whether it is still held, and destruction gives it back. A window
 * that loses the use closes itself, and a refusal closes it with a popup that tells why.
 */
#include "MachineWindow.h"

#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRPopupWidget.h"
#include "WindowCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MachineWindow )

UWindowCalls* UMachineWindow::GetCalls() const
{
	const AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	return Player ? Player->GetRemoteCallObjectOfClass<UWindowCalls>() : nullptr;
}

void UMachineWindow::NativeConstruct()
{
	Super::NativeConstruct();
	mIsInUse = false;
	if( UWindowCalls* const Calls = GetCalls() )
	{
		Calls->Server_BeginUse( Cast<AActor>( mInteractObject ) );
	}
}

void UMachineWindow::NativeDestruct()
{
	UWindowCalls* const Calls = GetCalls();
	// If another actor is in use by now, ending the use would take it from that actor's window.
	// With none known, the request is still sent, as the use may have been asked for but not yet
	// reported.
	if( Calls && ( !Calls->GetUsedActor() || Calls->GetUsedActor() == mInteractObject ) )
	{
		Calls->Server_EndUse();
	}
	Super::NativeDestruct();
}

void UMachineWindow::NativeTick( const FGeometry& geometry, float deltaTime )
{
	Super::NativeTick( geometry, deltaTime );
	const UWindowCalls* const Calls = GetCalls();
	const bool IsUsed = Calls && mInteractObject && Calls->GetUsedActor() == mInteractObject;
	// Only the change from used to unused closes the window. Until the use is first confirmed,
	// mIsInUse is false and the window stays open.
	if( mIsInUse && !IsUsed )
	{
		Close();
	}
	mIsInUse = IsUsed;
}

void UMachineWindow::OnUseRefused( const FString& userName )
{
	// Fetched before closing, because the popup needs the player after this widget has been
	// popped.
	APlayerController* const Player = GetOwningPlayer();
	Close();
	const FText Reason = userName.IsEmpty() ? NSLOCTEXT( "Windows", "CannotBeUsed", "This cannot be used at the moment." )
											: FText::Format( NSLOCTEXT( "Windows", "InUse", "{0} is using this." ), FText::FromString( userName ) );
	UKRBlueprintFunctionLibrary::AddPopup( Player, FText(), Reason, FPopupConfirmClicked(), EPopupId::PID_OK, nullptr, this );
}

FEventReply UMachineWindow::OnUseKey()
{
	Close();
	return FEventReply( true );
}

void UMachineWindow::Close()
{
	const AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	if( UKRGameUI* const GameUI = Player ? Player->GetGameUI() : nullptr )
	{
		GameUI->PopWidget( this );
	}
}
