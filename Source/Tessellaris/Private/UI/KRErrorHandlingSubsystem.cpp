/*
 * Turns online errors, which arrive as gameplay events, into popups. The tag of an event is looked
 * up in a configured table; if its row asks for a popup, CreatePopupContent builds a widget and
 * fills a view model with the texts of the row and the details of the event. Events without such a
 * row pass silently.
 */
#include "UI/KRErrorHandlingSubsystem.h"

#include "CommonUserTags.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "GameplayEventsSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "UI/KRPopupWidgetContent.h"
#include "UI/KRUISettings.h"
#include "View/MVVMView.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRErrorHandlingSubsystem )

void UKRErrorHandlingSubsystem::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	// InitializeDependency brings the events subsystem up first, so the binding does not depend on
	// the order in which subsystems start.
	if( UGameplayEventsSubsystem* const Events = collection.InitializeDependency<UGameplayEventsSubsystem>() )
	{
		Events->OnGameplayEvent.AddUObject( this, &UKRErrorHandlingSubsystem::HandleGameplayEvent );
	}
}

/** Returns the first row of the configured table that names exactly this tag, or null. */
static const FErrorDescriptor* FindErrorDescriptor( const FGameplayTag& tag )
{
	// The table is loaded on the spot if it is not in memory, which blocks the first lookup.
	const UDataTable* const Table = GetDefault<UKRUISettings>()->mErrorDescriptorTable.LoadSynchronous();
	TArray<FErrorDescriptor*> Rows;
	if( Table )
	{
		Table->GetAllRows( nullptr, Rows );
	}
	const auto NamesTag = [ &tag ]( const FErrorDescriptor* row ) { return row->ErrorTags.HasTagExact( tag ); };
	FErrorDescriptor* const* const Row = tag.IsValid() ? Rows.FindByPredicate( NamesTag ) : nullptr;
	return Row ? *Row : nullptr;
}

static APlayerController* FindFirstController( const UGameInstance& gameInstance )
{
	const UWorld* const World = gameInstance.GetWorld();
	return World ? World->GetFirstPlayerController() : nullptr;
}

void UKRErrorHandlingSubsystem::HandleGameplayEvent( const FGameplayEvent& event )
{
	// MatchesTag also accepts tags below OnlineError, but the lookup is exact: a row that names
	// just the parent tag is not found for a child.
	const FErrorDescriptor* const Descriptor = event.Tag.MatchesTag( FCommonUserTags::OnlineError ) ? FindErrorDescriptor( event.Tag ) : nullptr;
	if( Descriptor && Descriptor->bShowPopup )
	{
		UKRBlueprintFunctionLibrary::AddPopupWithContent( FindFirstController( *GetGameInstance() ), FText(), FText(), FPopupClosed(),
			CreatePopupContent( *Descriptor, event ), EPopupId::PID_OK, nullptr, false );
	}
}

UKRPopupWidgetContent* UKRErrorHandlingSubsystem::CreatePopupContent( const FErrorDescriptor& descriptor, const FGameplayEvent& event ) const
{
	const auto IsUsable = []( const UClass* popupClass ) { return popupClass && popupClass->IsChildOf( UKRPopupWidgetContent::StaticClass() ); };
	UClass* PopupClass = descriptor.PopupClass.LoadSynchronous();
	// A row may name no class or one of the wrong kind; both fall back to the default, which is
	// checked in turn below.
	if( !IsUsable( PopupClass ) )
	{
		PopupClass = GetDefault<UKRUISettings>()->mDefaultErrorPopupClass.LoadSynchronous();
	}
	APlayerController* const Controller = FindFirstController( *GetGameInstance() );
	const bool CanCreate = IsUsable( PopupClass ) && Controller && Controller->IsLocalController();
	UKRPopupWidgetContent* const Content = CanCreate ? CreateWidget<UKRPopupWidgetContent>( Controller, PopupClass ) : nullptr;
	UMVVMView* const View = Content ? Content->GetExtension<UMVVMView>() : nullptr;
	// Without a valid view the content is returned all the same, but with no error texts set by
	// this method.
	if( IsValid( View ) )
	{
		UKRErrorDescriptor* const ViewModel = NewObject<UKRErrorDescriptor>( Content );
		ViewModel->ErrorCode = descriptor.ErrorCode;
		ViewModel->ErrorDescription = descriptor.ErrorDescription;
		ViewModel->ErrorDetails = event.StringValue;
		// The name must equal that of the view model in the popup widget, or the view does not
		// take it.
		View->SetViewModel( TEXT( "ErrorDescriptor" ), ViewModel );
	}
	return Content;
}
