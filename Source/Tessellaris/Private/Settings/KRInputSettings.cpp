/*
 * Keeps a sorted list that binds each input action asset to a gameplay tag, and looks up actions
 * and key or tag textures. Asset registry events add and remove entries one at a time, while
 * RefreshInputActionBindingArray compares the whole list with the registry. The asset name
 * identifies an entry, and its path is used to load the action. Loaded actions are cached in their
 * entries.
 */
#include "Settings/KRInputSettings.h"

#include "Engine/Texture2D.h"
#include "InputAction.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "LoadAssets.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInputSettings )

// The class path must be equal, so assets of a subclass do not match.
static bool IsPlainInputActionAsset( const FAssetData& assetData )
{
	return IsRealAsset( assetData ) && assetData.AssetClassPath == UInputAction::StaticClass()->GetClassPathName();
}

UKRInputSettings::UKRInputSettings() { FKRGameplayTags::InitializeNativeTags(); }

void UKRInputSettings::PostInitProperties()
{
	Super::PostInitProperties();
	IAssetRegistry& Registry = LoadAssetRegistry();
	// AddUObject holds this object weakly, so the registry does not keep it alive.
	Registry.OnAssetAdded().AddUObject( this, &UKRInputSettings::OnAssetAdded );
	Registry.OnAssetRemoved().AddUObject( this, &UKRInputSettings::OnAssetRemoved );
}

UInputAction* UKRInputSettings::GetInputActionForTag( const FGameplayTag& Tag ) const
{
	if( !Tag.IsValid() )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRInputSettings::GetInputActionForTag - Invalid Tag Specified." ) );
		return nullptr;
	}
	const auto HasTag = [ &Tag ]( const FInputActionTagBinding& binding ) { return binding.GameplayTag == Tag; };
	const FInputActionTagBinding* const Found = mInputActionTagBindings.FindByPredicate( HasTag );
	if( !Found )
	{
		return nullptr;
	}

	// The entry is copied, because the registry may report new assets while it is asked, and that moves the entries.
	const FInputActionTagBinding Binding = *Found;
	// Asked even when an action is cached, so that an asset which has left the registry gives null
	// instead of its old action.
	const FAssetData Asset = LoadAssetRegistry().GetAssetByObjectPath( Binding.ObjectPath );
	if( !Asset.IsValid() )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRInputSettings::GetInputActionForTag - Input Action asset not found: \"%s\" - \"%s\"." ),
			*Binding.BindingName.ToString(), *Binding.ObjectPath.ToString() );
		return nullptr;
	}
	if( IsValid( Binding.CachedInputAction ) )
	{
		return Binding.CachedInputAction;
	}

	// Null if the asset cannot be loaded or is no input action; then nothing is cached and the
	// next call tries again.
	UInputAction* const Action = Cast<UInputAction>( Asset.GetAsset() );
	if( Action )
	{
		// Rooted, so that garbage collection does not destroy an action that is held in the cache.
		Action->AddToRoot();
		// Searched again, since loading may have moved or removed the entry that Found points to.
		if( FInputActionTagBinding* const Entry = const_cast<UKRInputSettings*>( this )->mInputActionTagBindings.FindByPredicate( HasTag ) )
		{
			Entry->CachedInputAction = Action;
		}
	}
	return Action;
}

// The first entry for the key wins; without one, out_Binding keeps its content.
bool UKRInputSettings::GetKeyTextureBinding( const FKey& Key, FKRKeyTextureBinding& out_Binding ) const
{
	const auto* const Found = mKeyTextureBindings.FindByPredicate( [ &Key ]( const FKRKeyTextureBinding& binding ) { return binding.Key == Key; } );
	if( Found )
	{
		out_Binding = *Found;
	}
	return Found != nullptr;
}

bool UKRInputSettings::GetTagTextureBinding( const FGameplayTag& Key, FKRTagTextureBinding& out_Binding ) const
{
	const auto* const Found = mTagTextureBindings.FindByPredicate( [ &Key ]( const FKRTagTextureBinding& binding ) { return binding.Tag == Key; } );
	// An invalid key would equal the unset tag of an unfinished entry, so it is refused even if
	// something was found.
	if( !Found || !Key.IsValid() )
	{
		return false;
	}
	out_Binding = *Found;
	return true;
}

void UKRInputSettings::OnAssetAdded( const FAssetData& assetData )
{
	// An entry of the same name stays as it is, and with it the tag assigned to it.
	if( IsPlainInputActionAsset( assetData ) && !FindBindingByName( assetData.AssetName ) )
	{
		CreateActionTagBinding( assetData );
		SortBindings();
	}
}

void UKRInputSettings::OnAssetRemoved( const FAssetData& assetData )
{
	if( IsPlainInputActionAsset( assetData ) )
	{
		mInputActionTagBindings.RemoveAll( [ &assetData ]( const FInputActionTagBinding& binding ) { return binding.BindingName == assetData.AssetName; } );
	}
}

// Adds an entry with name and path but no tag, unless the path is already listed.
void UKRInputSettings::CreateActionTagBinding( const FAssetData& assetData )
{
	const FSoftObjectPath Path = assetData.GetSoftObjectPath();
	if( !mInputActionTagBindings.ContainsByPredicate( [ &Path ]( const FInputActionTagBinding& binding ) { return binding.ObjectPath == Path; } ) )
	{
		FInputActionTagBinding& Binding = mInputActionTagBindings.AddDefaulted_GetRef();
		Binding.BindingName = assetData.AssetName;
		Binding.ObjectPath = Path;
	}
}

// Updates the list in place instead of rebuilding it, because the assigned tags exist nowhere else
// in it. An asset moved to another folder keeps its entry and tag and gets the new path. A renamed
// one loses its entry and gets a new one without a tag.
void UKRInputSettings::RefreshInputActionBindingArray()
{
	TArray<FAssetData> Assets;
	LoadAssetRegistry().GetAssetsByClass( UInputAction::StaticClass()->GetClassPathName(), Assets, true );

	TSet<FName> Names;
	for( const FAssetData& Asset : Assets )
	{
		if( !IsRealAsset( Asset ) )
		{
			continue;
		}
		Names.Add( Asset.AssetName );
		if( FInputActionTagBinding* const Binding = FindBindingByName( Asset.AssetName ) )
		{
			Binding->ObjectPath = Asset.GetSoftObjectPath();
		}
		else
		{
			CreateActionTagBinding( Asset );
		}
	}
	// Runs after all names are collected; what is not among them no longer has an asset.
	mInputActionTagBindings.RemoveAll( [ &Names ]( const FInputActionTagBinding& binding ) { return !Names.Contains( binding.BindingName ); } );
	SortBindings();
}

// The pointer leads into the array and is valid until entries are added, removed or sorted.
FInputActionTagBinding* UKRInputSettings::FindBindingByName( FName bindingName )
{
	return mInputActionTagBindings.FindByPredicate( [ bindingName ]( const FInputActionTagBinding& binding ) { return binding.BindingName == bindingName; } );
}

// Compare orders by the text of the names, so the list does not depend on the order in which
// assets are found.
void UKRInputSettings::SortBindings()
{
	mInputActionTagBindings.Sort(
		[]( const FInputActionTagBinding& a, const FInputActionTagBinding& b ) { return a.BindingName.Compare( b.BindingName ) < 0; } );
}
