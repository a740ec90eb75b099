/*
 * Holds the content of a sign (layout, texts, icons, colours and glow) and carries it between
 * server, clients, clipboard, saves and blueprints. Edits and pastes go through SetPrefabSignData,
 * which stores them, passes them on and redraws. Of the content just a version number is
 * replicated, and its arrival makes a client notify its sign subsystem. Maps hold texts and icons
 * during play, while saves and blueprints use arrays, so the two have to be converted into each
 * other.
 */
#include "Buildables/KRBuildableWidgetSign.h"

#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Signs/KRSignDataRemoteCallObject.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignSubsystem.h"
#include "Signs/KRSignTypeDescriptor.h"
#include "TimerManager.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableWidgetSign )

AKRBuildableWidgetSign::AKRBuildableWidgetSign()
{
	mAllowColoring = false;
	bForceBuildEffectSolo = true;
	mMeshComponentProxy->SetCullDistance( 75000.f );

	mSignProxyPlane = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "ProxyMesh" ) );
	mSignProxyPlane->SetupAttachment( RootComponent );
	mSignProxyPlane->ComponentTags.Add( TEXT( "BuildEffectIgnore" ) );
}

void AKRBuildableWidgetSign::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableWidgetSign, mDataVersion );
}

void AKRBuildableWidgetSign::BeginPlay()
{
	Super::BeginPlay();
	if( AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find( this ) )
	{
		Subsystem->AddWidgetSign( this );
	}
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );

	// The server fills the sign at once. A client first waits for the icon database, since
	// FillDefaults looks up icon ids in it.
	if( HasAuthority() )
	{
		InitializeSignPrefabData();
	}
	else
	{
		WaitForClientSubsystemsToInitializeSignPrefabData();
	}
}

void AKRBuildableWidgetSign::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Only a destroyed sign is taken out of the subsystem. When play ends for another reason,
	// nothing is unregistered here.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		if( AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find( this ) )
		{
			Subsystem->RemoveWidgetSign( this );
			ReleasePreset( *Subsystem );
		}
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableWidgetSign::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	// InitializeSignPrefabData publishes nothing while the build effect plays, so the face is
	// drawn once the effect is over.
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableWidgetSign::RedrawContent );
}

void AKRBuildableWidgetSign::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableWidgetSign::RedrawContent );
}

TSubclassOf<UKRSignTypeDescriptor> AKRBuildableWidgetSign::GetSignTypeDescriptor_Implementation() { return mSignTypeDescriptor; }

// --- The content ---

void AKRBuildableWidgetSign::WaitForClientSubsystemsToInitializeSignPrefabData()
{
	UKRWhenReady::Call( this, [ this ]( AKRIconDatabaseSubsystem& ) { InitializeSignPrefabData(); } );
}

void AKRBuildableWidgetSign::InitializeSignPrefabData()
{
	// A null layout marks a sign without content, so one that was loaded with a layout is not
	// overwritten by the defaults.
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( mSignTypeDescriptor ); Type && mSoftActivePrefabLayout.IsNull() )
	{
		FillDefaults( *Type );
	}
	if( HasAuthority() && !IsPlayingBuildEffect() )
	{
		PublishContent();
	}
}

void AKRBuildableWidgetSign::FillDefaults( const UKRSignTypeDescriptor& type )
{
	mForegroundColor = type.GetDefaultForegroundColor();
	mBackgroundColor = type.GetDefaultBackgroundColor();
	mAuxilaryColor = type.GetDefaultAuxiliaryColor();

	mTextElementToDataMap = type.GetTextElementNameMap();
	mTextElementToLocDataMap = type.GetTextElementLocTextMap();
	// A translation replaces the plain text of the same name. One without a counterpart is not
	// added to the text map.
	for( const auto& [ Name, Translation ] : mTextElementToLocDataMap )
	{
		if( FString* const Text = mTextElementToDataMap.Find( Name ) )
		{
			*Text = Translation.ToString();
		}
	}

	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() ) )
	{
		for( const auto& [ Name, Texture ] : type.GetIconElementNameMap() )
		{
			const int32 IconID = Icons->GetIconIDForTexture( Texture );
			UE_CLOG( IconID == 0, LogSigns, Warning, TEXT( "Failed to find Texture (%s) in IconLibrary when setting up default prefab values on Sign '%s'!" ),
				*GetFullNameSafe( Texture ), *GetFullName() );
			// The database answers 0 for a texture it does not find, while the sign stores
			// INDEX_NONE for no icon, which is also what PostSerializedFromBlueprint tests for.
			mIconElementToDataMap.Add( Name, IconID == 0 ? INDEX_NONE : IconID );
		}
	}

	if( !type.GetPrefabArray().IsEmpty() )
	{
		mSoftActivePrefabLayout = type.GetPrefabArray()[ 0 ];
	}
}

void AKRBuildableWidgetSign::PublishContent()
{
	FPrefabSignData Data;
	GetSignPrefabData( Data );
	SetPrefabSignData( Data );
}

void AKRBuildableWidgetSign::GetSignPrefabData( FPrefabSignData& out_signData ) const
{
	out_signData.PrefabLayout = mSoftActivePrefabLayout;
	out_signData.TextElementData = mTextElementToDataMap;
	out_signData.IconElementData = mIconElementToDataMap;
	out_signData.ForegroundColor = mForegroundColor;
	out_signData.BackgroundColor = mBackgroundColor;
	out_signData.AuxiliaryColor = mAuxilaryColor;
	out_signData.Emissive = mEmissive;
	out_signData.Glossiness = mGlossiness;
	out_signData.SignTypeDesc = mSignTypeDescriptor;
}

// Names that texts lacks are cut to 100 characters, so a new one of 150 loses 50. The cut is made
// in newTexts itself, so what SetPrefabSignData sends and draws afterwards agrees with what it
// stored.
void AKRBuildableWidgetSign::MergeTexts( TMap<FString, FString>& texts, TMap<FString, FString>& newTexts )
{
	constexpr int32 MaxNewTextLength = 100;
	for( auto& [ Name, Text ] : newTexts )
	{
		if( !texts.Contains( Name ) )
		{
			Text.LeftInline( MaxNewTextLength );
		}
		texts.FindOrAdd( Name ) = Text;
	}
}

// Three cases meet here. On the server, the raised version tells the clients that the content
// changed. An edit on a client is applied locally at once and also sent to the server. Data that
// came from the server is stored and drawn on the client but not sent back.
void AKRBuildableWidgetSign::SetPrefabSignData( FPrefabSignData& signData )
{
	mSoftActivePrefabLayout = signData.PrefabLayout;
	if( signData.ReceivedFromServer )
	{
		// The server has cut what had to be cut. A name that is new to this client need not have been new to the server.
		mTextElementToDataMap.Append( signData.TextElementData );
	}
	else
	{
		MergeTexts( mTextElementToDataMap, signData.TextElementData );
	}
	// Append overwrites equal names and keeps the rest, so a name missing from signData does not
	// erase its icon.
	mIconElementToDataMap.Append( signData.IconElementData );
	mForegroundColor = signData.ForegroundColor;
	mBackgroundColor = signData.BackgroundColor;
	mAuxilaryColor = signData.AuxiliaryColor;
	mEmissive = signData.Emissive;
	mGlossiness = signData.Glossiness;

	if( HasAuthority() )
	{
		++mDataVersion;
		ForceNetUpdate();
	}
	else if( !signData.ReceivedFromServer )
	{
		if( UKRSignDataRemoteCallObject* const RemoteCalls = UKRRemoteCallObject::GetOfFirstPlayer<UKRSignDataRemoteCallObject>( GetWorld() ) )
		{
			RemoteCalls->Server_SetSignData( { .Sign = this, .SignData = signData } );
		}
	}
	UpdateSignElements( signData );
}

void AKRBuildableWidgetSign::OnRep_SignDataDirty()
{
	if( AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find( this ) )
	{
		Subsystem->NotifySignDataDirty( this );
	}
}

// --- The clipboard ---

UKRFactoryClipboardSettings* AKRBuildableWidgetSign::CopySettings_Implementation()
{
	UKRSignClipboardSettings* const Settings = NewObject<UKRSignClipboardSettings>( GetTransientPackage() );
	GetSignPrefabData( Settings->mPrefabSignData );
	return Settings;
}

bool AKRBuildableWidgetSign::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	// The cast yields null for null or for settings of another kind, and the sign then stays as it
	// was.
	UKRSignClipboardSettings* const SignSettings = Cast<UKRSignClipboardSettings>( settings );
	if( SignSettings )
	{
		SetPrefabSignData( SignSettings->mPrefabSignData );
	}
	return SignSettings != nullptr;
}

// --- Saves and blueprints ---

void AKRBuildableWidgetSign::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PreSaveGame_Implementation( saveVersion, gameVersion );
	// Reset first, since the array may still hold the entries of an earlier save.
	mPrefabTextElementSaveData.Reset();
	for( const auto& [ Name, Text ] : mTextElementToDataMap )
	{
		mPrefabTextElementSaveData.Add( { Name, Text } );
	}
	mPrefabIconElementSaveData.Reset();
	for( const auto& [ Name, IconID ] : mIconElementToDataMap )
	{
		mPrefabIconElementSaveData.Add( { Name, IconID } );
	}
}

void AKRBuildableWidgetSign::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	TakeLayoutOfOlderSave();

	mTextElementToDataMap.Reset();
	for( const FPrefabTextElementSaveData& Element : mPrefabTextElementSaveData )
	{
		mTextElementToDataMap.Add( Element.ElementName, Element.Text );
	}
	for( const FPrefabIconElementSaveData& Element : mPrefabIconElementSaveData )
	{
		mIconElementToDataMap.Add( Element.ElementName, Element.IconID );
	}
}

void AKRBuildableWidgetSign::TakeLayoutOfOlderSave()
{
	// InitializeSignPrefabData fills a sign whose layout is null with defaults, so the older field
	// must be taken over before that runs. A layout that is already set wins.
	if( mSoftActivePrefabLayout.IsNull() )
	{
		mSoftActivePrefabLayout = mActivePrefabLayout.PrefabLayoutWidget;
	}
}

void AKRBuildableWidgetSign::PreSerializedToBlueprint()
{
	Super::PreSerializedToBlueprint();
	// Local icon ids mean something only in this world, so a blueprint carries global ones. They
	// are needed just while it is written, and PostSerializedToBlueprint drops them.
	mGlobalPrefabIconElementSaveData.Reset();
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() ) )
	{
		for( const auto& [ Name, IconID ] : mIconElementToDataMap )
		{
			mGlobalPrefabIconElementSaveData.Add( { Name, Icons->ResolveLocalIconId( IconID ) } );
		}
	}
}

void AKRBuildableWidgetSign::PostSerializedToBlueprint()
{
	Super::PostSerializedToBlueprint();
	mGlobalPrefabIconElementSaveData.Empty();
}

void AKRBuildableWidgetSign::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	Super::PostSerializedFromBlueprint( isBlueprintWorld );
	TakeLayoutOfOlderSave();
	if( isBlueprintWorld )
	{
		return;
	}

	// The local ids in the blueprint belong to the world in which it was made.
	mPrefabIconElementSaveData.Reset();
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() ) )
	{
		for( const FGlobalPrefabIconElementSaveData& Element : mGlobalPrefabIconElementSaveData )
		{
			// INDEX_NONE stands for no icon and is passed through without a lookup.
			const int32 IconID = Element.IconID.IconID == INDEX_NONE ? INDEX_NONE : Icons->ResolvePersistentGlobalIconId( Element.IconID );
			mPrefabIconElementSaveData.Add( { Element.ElementName, IconID } );
			// The map is filled as well, because GetSignPrefabData takes the content from there.
			mIconElementToDataMap.Add( Element.ElementName, IconID );
		}
	}
	mGlobalPrefabIconElementSaveData.Empty();

	// If play has not begun yet, BeginPlay initializes the sign later. If it has, that chance is
	// gone and the content must be published here, on the server alone.
	if( HasActorBegunPlay() && HasAuthority() )
	{
		PublishContent();
	}
}
