/*
 * Fetches the news text once when the actor begins play and broadcasts it to listeners. The
 * address is chosen by game version from the class defaults. Success and failure both arrive
 * through the same delegate, as text ready to show.
 */
#include "Online/KRNewsFeedActor.h"

#include "HttpModule.h"
#include "Interfaces/IHttpResponse.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRNewsFeedActor )

static FString FindNewsFeedURL()
{
	const EGameVersion Version = UKRVersionFunctionLibrary::GetGameVersion();
	const FNewsFeedMap* const Feed = GetDefault<AKRNewsFeedActor>()->mNewsFeedURLs.FindByPredicate(
		[ Version ]( const FNewsFeedMap& feed ) { return feed.GameVersion == Version; } );
	return Feed ? Feed->URL : FString();
}

AKRNewsFeedActor::AKRNewsFeedActor() { mNewsFeedRequestFailedText = FText::FromString( TEXT( "Unable to fetch News Feed." ) ); }

const FString& AKRNewsFeedActor::GetNewsFeedURL()
{
	// Looked up on the first call and kept for the whole process, so later changes to
	// mNewsFeedURLs have no effect.
	static const FString URL = FindNewsFeedURL();
	return URL;
}

void AKRNewsFeedActor::BeginPlay()
{
	Super::BeginPlay();
	const FHttpRequestRef Request = FHttpModule::Get().CreateRequest();
	// The binding holds the actor weakly, so a response that arrives after its destruction is
	// dropped.
	Request->OnProcessRequestComplete().BindUObject( this, &AKRNewsFeedActor::OnResponseReceived );
	Request->SetURL( GetNewsFeedURL() );
	Request->SetVerb( TEXT( "GET" ) );
	Request->ProcessRequest();
}

void AKRNewsFeedActor::OnResponseReceived( FHttpRequestPtr request, FHttpResponsePtr response, bool isConnected )
{
	if( !isConnected || !response )
	{
		mOnNewsReceived.Broadcast( mNewsFeedRequestFailedText );
		return;
	}
	const int32 Code = response->GetResponseCode();
	// An error page is not shown as news: a 404 becomes "Request failed with status code: 404".
	mNewFeedText = FText::FromString(
		EHttpResponseCodes::IsOk( Code ) ? response->GetContentAsString() : FString::Printf( TEXT( "Request failed with status code: %i" ), Code ) );
	mOnNewsReceived.Broadcast( mNewFeedText );
}
