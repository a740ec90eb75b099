/*
 * Posts player feedback as JSON to a configured address, and opens web pages in the overlay of the
 * online platform. SubmitFeedback first checks everything the report depends on, so that no
 * request is created for a report that cannot be filled, and then sends it without waiting for an
 * answer.
 */
#include "Online/KRNetworkLibrary.h"

#include "GameFramework/CheatManager.h"
#include "GameFramework/PlayerController.h"
#include "HttpModule.h"
#include "KRVersionFunctionLibrary.h"
#include "OnlineSubsystem.h"
#include "Player/KRPlayerState.h"
#include "Serialization/JsonSerializer.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNetworkLibrary )

// Returns false so that a failed check can log and leave in a single statement.
static bool RefuseFeedback( const TCHAR* reason )
{
	UE_LOG( LogOnline, Warning, TEXT( "%s%s" ), TEXT( "OSS: " ), reason );
	return false;
}

/** Returns the controller's cheat manager or a temporary one, which the controller does not get. Returns null without a usable cheat class. */
static const UCheatManager* FindOrMakeCheatManager( APlayerController& controller )
{
	if( IsValid( controller.CheatManager ) )
	{
		return controller.CheatManager;
	}
	// NewObject cannot instantiate an abstract class, so such a class counts as none.
	const bool CanMake = controller.CheatClass && !controller.CheatClass->HasAnyClassFlags( CLASS_Abstract );
	// The controller is only the outer and nothing keeps a reference to the new object. Callers
	// must use it at once and not store it, since garbage collection may take it later.
	return CanMake ? NewObject<UCheatManager>( &controller, controller.CheatClass ) : nullptr;
}

static FString WriteFeedbackReport( const FUserFeedbackFrontEndData& data, const FString& userId, const FString& locationCommand )
{
	const TSharedRef<FJsonObject> Report = MakeShared<FJsonObject>();
	Report->SetStringField( TEXT( "gameversion" ), UKRVersionFunctionLibrary::GetVersionString() );
	Report->SetStringField( TEXT( "steamid" ), userId.IsEmpty() ? FString( TEXT( "no epic ID" ) ) : userId );
	Report->SetStringField( TEXT( "worldlocationdata" ), locationCommand );
	Report->SetBoolField( TEXT( "is_brassmeadows" ), data.isBrassmeadows );
	Report->SetStringField( TEXT( "type_of_feedback" ), data.typeOfFeedback );
	Report->SetStringField( TEXT( "body" ), data.body );

	FString Json;
	// The condensed policy writes the JSON without line breaks or indentation, straight into the
	// string.
	FJsonSerializer::Serialize( Report, TJsonWriterFactory<TCHAR, TCondensedJsonPrintPolicy<TCHAR>>::Create( &Json ) );
	return Json;
}

// True means that the request was handed to the HTTP module, not that the server received or
// accepted it. False means that a check failed and nothing was sent.
bool UKRNetworkLibrary::SubmitFeedback( const FUserFeedbackFrontEndData& data, APlayerController* playerController )
{
	if( !IsValid( playerController ) )
	{
		return RefuseFeedback( TEXT( "Invalid playercontroller when submitting feedback." ) );
	}
	const AKRPlayerState* const State = playerController->GetPlayerState<AKRPlayerState>();
	if( !IsValid( State ) )
	{
		return RefuseFeedback( TEXT( "Invalid Player State when submitting feedback" ) );
	}
	const UCheatManager* const CheatManager = FindOrMakeCheatManager( *playerController );
	if( !CheatManager )
	{
		return RefuseFeedback( TEXT( "Invalid CheatManager when submitting feedback" ) );
	}
	// Read from the class default object, so no instance of the library is needed.
	const FString& URL = GetDefault<UKRNetworkLibrary>()->mFeedbackURL;
	if( URL.IsEmpty() )
	{
		return RefuseFeedback( TEXT( "No feedback is sent, because mFeedbackURL is empty" ) );
	}

	FVector Location;
	FRotator Rotation;
	playerController->GetPlayerViewPoint( Location, Rotation );
	FString LocationCommand, LocationOptions;
	// The first string is a BugItGo console command that takes a developer to the same view. The
	// second is an output the call demands and is not used.
	CheatManager->BugItStringCreator( Location, Rotation, LocationCommand, LocationOptions );

	const FHttpRequestRef Request = FHttpModule::Get().CreateRequest();
	Request->SetURL( URL );
	Request->SetVerb( TEXT( "POST" ) );
	Request->SetHeader( TEXT( "Content-Type" ), TEXT( "application/json" ) );
	Request->SetContentAsString( WriteFeedbackReport( data, State->GetUserID(), LocationCommand ) );
	Request->ProcessRequest();
	return true;
}

bool UKRNetworkLibrary::OpenWebURL( const FString& url )
{
	const IOnlineSubsystem* const Online = IOnlineSubsystem::Get();
	// Both the subsystem and its external UI can be missing, as not every platform has an overlay.
	const IOnlineExternalUIPtr Overlay = Online ? Online->GetExternalUIInterface() : IOnlineExternalUIPtr();
	if( Overlay )
	{
		Overlay->ShowWebURL( url, FShowWebUrlParams() );
	}
	// Tells whether there was an overlay to ask, not whether the page opened, so on false the
	// caller can show the page another way.
	return Overlay.IsValid();
}
