/*
 * Registers content bundle assets with world partition and injects or removes their content on
 * request. Initialize finds the existing assets and then listens for added and removed ones. Each
 * accepted bundle gets a client and an entry in mActiveContentBundles, keyed by its path. The
 * entry records whether the content is wanted, and RefreshBundleContentState compares that with
 * the state of the client and requests the difference. An entry ends when its asset is removed or
 * its bundle object is destroyed.
 */
#include "World/KRWorldPartitionContentBundleSystem.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "KRLogCategories.h"
#include "WorldPartition/ContentBundle/ContentBundleClient.h"
#include "WorldPartition/ContentBundle/ContentBundleDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldPartitionContentBundleSystem )

using FContentBundlePath = TSoftObjectPtr<UKRWorldPartitionContentBundle>;

UKRWorldPartitionContentBundle::UKRWorldPartitionContentBundle()
{
	mContentBundleDescriptor = CreateDefaultSubobject<UContentBundleDescriptor>( TEXT( "ContentBundleDescriptor" ) );
}

void UKRWorldPartitionContentBundle::BeginDestroy()
{
	// Sent before the base class begins its teardown, so listeners can drop their registration
	// while the object still exists.
	OnDestroyed.Broadcast();
	Super::BeginDestroy();
}

/** Returns whether the asset is of the bundle class or of a subclass. Loads nothing. */
static bool IsContentBundleAsset( const FAssetData& assetData )
{
	TArray<FTopLevelAssetPath> Classes;
	IAssetRegistry::GetChecked().GetAncestorClassNames( assetData.AssetClassPath, Classes );
	Classes.Add( assetData.AssetClassPath );
	// GetAncestorClassNames leaves out the class itself, so it was added above; otherwise only
	// subclasses would match.
	return Classes.Contains( UKRWorldPartitionContentBundle::StaticClass()->GetClassPathName() );
}

static bool IsContentBundleInjected( const FKRWorldPartitionContentBundleRegistration& registration )
{
	check( registration.Client.IsValid() );
	// This is the state of the request: it says that injection was asked for, not that the content
	// has streamed in.
	return registration.Client->GetState() == EContentBundleClientState::ContentInjectionRequested;
}

void UKRWorldPartitionContentBundleSubsystem::Initialize( FSubsystemCollectionBase& collection )
{
	Super::Initialize( collection );
	// The first question makes the registry scan all content. Listening only afterwards spares an event for each asset.
	DiscoverContentBundles();
	IAssetRegistry::GetChecked().OnAssetAdded().AddUObject( this, &UKRWorldPartitionContentBundleSubsystem::OnAssetCreated );
	IAssetRegistry::GetChecked().OnAssetRemoved().AddUObject( this, &UKRWorldPartitionContentBundleSubsystem::OnAssetDeleted );
}

void UKRWorldPartitionContentBundleSubsystem::Deinitialize()
{
	// The registry outlives this library, so it must not keep delegates into it.
	if( IAssetRegistry* const Registry = IAssetRegistry::Get() )
	{
		Registry->OnAssetAdded().RemoveAll( this );
		Registry->OnAssetRemoved().RemoveAll( this );
	}
	Super::Deinitialize();
}

void UKRWorldPartitionContentBundleSubsystem::DiscoverContentBundles()
{
	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAssetsByClass( UKRWorldPartitionContentBundle::StaticClass()->GetClassPathName(), Assets );
	for( const FAssetData& Asset : Assets )
	{
		OnAssetCreated( Asset );
	}
}

void UKRWorldPartitionContentBundleSubsystem::OnAssetCreated( const FAssetData& assetData )
{
	// The class is tested on the asset data first, because GetAsset below loads the asset and this
	// runs for assets of every kind.
	if( !IsContentBundleAsset( assetData ) )
	{
		return;
	}
	if( UKRWorldPartitionContentBundle* const Bundle = Cast<UKRWorldPartitionContentBundle>( assetData.GetAsset() ) )
	{
		InitializeContentBundle( Bundle );
	}
}

void UKRWorldPartitionContentBundleSubsystem::OnAssetDeleted( const FAssetData& assetData )
{
	// Only bundles are registered, so the path of any other asset is not found.
	DestroyContentBundleByPath( FContentBundlePath( assetData.GetSoftObjectPath() ) );
}

void UKRWorldPartitionContentBundleSubsystem::InitializeContentBundle( UKRWorldPartitionContentBundle* bundle )
{
	check( bundle );
	const FContentBundlePath Path( bundle );
	// The same asset can be reported more than once. Without this test it would get a second
	// client and its delegates would be bound twice.
	if( mActiveContentBundles.Contains( Path ) )
	{
		return;
	}
	if( !bundle->mContentBundleDescriptor )
	{
		UE_LOG( LogGame, Error, TEXT( "%s is left out, because it has no mContentBundleDescriptor" ), *bundle->GetPathName() );
		return;
	}
	const TSharedPtr<FContentBundleClient> Client = FContentBundleClient::CreateClient(
		bundle->mContentBundleDescriptor, TEXT( "KRWorldPartitionContentBundleSubsystem" ) );
	// Nothing has been stored so far, so a bundle that fails here or above can be tried again by a
	// later call.
	if( !Client.IsValid() )
	{
		return;
	}

	FKRWorldPartitionContentBundleRegistration& Registration = mActiveContentBundles.Add( Path );
	Registration.LoadedContentBundle = bundle;
	Registration.Client = Client;
	Registration.bEnabled = bundle->mEnabledInRuntime;
	// Must follow the lines above: it finds the entry by path and compares bEnabled with the state
	// of the client.
	RefreshBundleContentState( bundle );

	bundle->OnAvailabilityChanged.AddUObject( this, &UKRWorldPartitionContentBundleSubsystem::OnContentBundleAvailabilityChanged, bundle );
	// The path is bound as a value now, so that the entry can be found during destruction without
	// asking the bundle for it.
	bundle->OnDestroyed.AddUObject( this, &UKRWorldPartitionContentBundleSubsystem::DestroyContentBundleByPath, Path );
}

void UKRWorldPartitionContentBundleSubsystem::DestroyContentBundleByPath( FContentBundlePath path )
{
	FKRWorldPartitionContentBundleRegistration Registration;
	// Removal of the asset and destruction of the object can both lead here for the same bundle.
	// The first call takes the entry out of the map, so the second finds nothing. The copy keeps
	// the client alive for the request below.
	if( mActiveContentBundles.RemoveAndCopyValue( path, Registration ) && Registration.Client.IsValid() )
	{
		Registration.Client->RequestUnregister();
	}
}

void UKRWorldPartitionContentBundleSubsystem::RefreshBundleContentState( UKRWorldPartitionContentBundle* bundle )
{
	const FKRWorldPartitionContentBundleRegistration* const Registration = mActiveContentBundles.Find( FContentBundlePath( bundle ) );
	// Nothing is sent when wish and state already agree, so calling this repeatedly is harmless.
	// If bEnabled is true and injection has not been requested, it is requested below; in the
	// opposite case removal is.
	if( !Registration || Registration->bEnabled == IsContentBundleInjected( *Registration ) )
	{
		return;
	}
	if( Registration->bEnabled )
	{
		Registration->Client->RequestContentInjection();
	}
	else
	{
		Registration->Client->RequestRemoveContent();
	}
}

// Changes the wish held in the registration, not mEnabledInRuntime of the asset, which only gives
// the starting value. A bundle that is not registered is ignored.
void UKRWorldPartitionContentBundleSubsystem::SetContentBundleEnabled( UKRWorldPartitionContentBundle* bundle, bool enabled )
{
	if( FKRWorldPartitionContentBundleRegistration* const Registration = mActiveContentBundles.Find( FContentBundlePath( bundle ) ) )
	{
		Registration->bEnabled = enabled;
		RefreshBundleContentState( bundle );
	}
}

bool UKRWorldPartitionContentBundleSubsystem::IsContentBundleEnabled( UKRWorldPartitionContentBundle* bundle ) const
{
	const FKRWorldPartitionContentBundleRegistration* const Registration = mActiveContentBundles.Find( FContentBundlePath( bundle ) );
	// Answers from the state of the client rather than from bEnabled, so it can differ from the
	// last wish if a request was not carried out.
	return Registration && IsContentBundleInjected( *Registration );
}
