/*
 * Draws the sign's face on a plane, in one of two ways. A sign that merely glows gets a plain
 * emissive material. Otherwise a widget is rendered to a texture that the plane's material shows,
 * and signs with equal content share both through the sign subsystem, under the key in
 * mActiveGUID. UpdateSignElements chooses the way and gives up the old key before it takes a new
 * one. CaptureFace fetches the texture a tick later.
 */
#include "Buildables/KRBuildableWidgetSign.h"

#include "Components/StaticMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Engine/Texture2D.h"
#include "Engine/TextureRenderTarget2D.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Misc/Crc.h"
#include "Signs/KRSignPrefabWidget.h"
#include "Signs/KRSignSubsystem.h"
#include "Signs/KRSignTypeDescriptor.h"
#include "TimerManager.h"

// Equal layout class, size and content give equal keys, and that is what lets signs share a face.
// The class enters by its address, so a key holds for the running process only and must not be
// saved.
uint32 AKRBuildableWidgetSign::GenerateGUID( const FPrefabSignData& signData, UClass* layoutClass, FVector2D drawSize )
{
	return HashCombine( HashCombine( PointerHash( layoutClass ), FCrc::MemCrc_DEPRECATED( &drawSize, sizeof( drawSize ) ) ), signData.GetGUID() );
}

void AKRBuildableWidgetSign::RedrawContent()
{
	FPrefabSignData Data;
	GetSignPrefabData( Data );
	UpdateSignElements( Data );
}

void AKRBuildableWidgetSign::UpdateSignElements( const FPrefabSignData& signData )
{
	// A dedicated server shows nothing, so it spends no widget or material on the sign.
	if( GetNetMode() == NM_DedicatedServer || !mSignTypeDescriptor )
	{
		return;
	}

	// Get does not load the layout. It yields null if the class is not in memory.
	UClass* const LayoutClass = mSoftActivePrefabLayout.Get();
	if( AKRSignSubsystem* const Subsystem = LayoutClass ? AKRSignSubsystem::Find( this ) : nullptr )
	{
		if( IsEmissiveOnly( signData, LayoutClass ) )
		{
			ReleasePreset( *Subsystem );
			ConvertToEmissiveOnly( signData );
			return;
		}

		const uint32 Key = GenerateGUID( signData, LayoutClass, GetSignDimensions_Implementation() );
		// Without this, each redraw of unchanged content would drop the face and build it anew.
		if( Key == mActiveGUID )
		{
			return;
		}
		ReleasePreset( *Subsystem );
		mActiveGUID = Key;

		// A preset that exists was registered with its material earlier, so this sign just joins
		// the owners and starts no capture of its own.
		if( FMappedSignData* Preset = nullptr; Subsystem->DoesSamePresetExists( Key, Preset ) )
		{
			mSignProxyPlane->SetMaterial( 0, Preset->mMaterialInstance );
			Preset->Owners.Add( this );
			return;
		}
		UMaterialInstanceDynamic* const Material = CreateFaceMaterial( *Subsystem, signData );
		mSignProxyPlane->SetMaterial( 0, Material );
		Subsystem->RegisterNewPreset( this, Key, CreateFaceWidget( *Subsystem, signData, LayoutClass ), Material );
	}

	// The widget has no render target until it was drawn once.
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableWidgetSign::CaptureFace );
}

void AKRBuildableWidgetSign::ReleasePreset( AKRSignSubsystem& subsystem )
{
	// Zero stands for no preset. Resetting the key makes a second call do nothing, so the sign is
	// not taken off the same preset twice.
	if( mActiveGUID != 0 )
	{
		subsystem.ResolveRemoved( this, mActiveGUID );
		mActiveGUID = 0;
	}
}

UWidgetComponent* AKRBuildableWidgetSign::CreateFaceWidget( AKRSignSubsystem& subsystem, const FPrefabSignData& signData, UClass* layoutClass )
{
	const FVector2D DrawSize = GetSignDimensions_Implementation();
	mPrefabLayout = CreateWidget<UKRSignPrefabWidget>( GetWorld()->GetFirstPlayerController(), layoutClass );
	if( mPrefabLayout )
	{
		mPrefabLayout->mPrefabSignData = signData;
		FVector2D Canvas( 1., 1. );
		UKRSignLibrary::GetCanvasDimensionsFromSignDescriptor( mSignTypeDescriptor, Canvas );
		// Fits the canvas to the draw size: 512 by 256 over 1024 by 512 gives a scale of 0.5. A
		// side of zero would break the division, so the scale is then left alone.
		if( Canvas.X > 0. && Canvas.Y > 0. )
		{
			mPrefabLayout->SetRenderScale( DrawSize / Canvas );
		}
		// The material of the plane draws the background.
		mPrefabLayout->OnToggleBackground( false );
	}

	// The component belongs to the subsystem rather than to this sign, because other signs may
	// still use the face when this one is gone.
	UWidgetComponent* const Component = NewObject<UWidgetComponent>( &subsystem );
	Component->SetWidget( mPrefabLayout );
	Component->SetRelativeTransform( FTransform( FRotator( 0., 90., 0. ), FVector( 0., 10., 0. ) ) );
	Component->SetDrawSize( DrawSize );
	Component->SetMaterial( 0, mWidgetMaterial );
	Component->SetBlendMode( EWidgetBlendMode::Transparent );
	Component->SetupAttachment( subsystem.GetRootComponent() );
	Component->SetOnlyOwnerSee( true );
	Component->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Component->RegisterComponent();

	if( UMaterialInstanceDynamic* const Material = Component->GetMaterialInstance() )
	{
		Material->SetScalarParameterValue( TEXT( "Emission" ), mEmissive );
		Material->SetScalarParameterValue( TEXT( "Glossiness" ), mGlossiness );
		Material->SetVectorParameterValue( TEXT( "Background" ), mBackgroundColor );
	}
	return Component;
}

UMaterialInstanceDynamic* AKRBuildableWidgetSign::CreateFaceMaterial( AKRSignSubsystem& subsystem, const FPrefabSignData& signData ) const
{
	UMaterialInstanceDynamic* const Material = UMaterialInstanceDynamic::Create( mDefaultSignMaterial, &subsystem );
	// A scale of 4 by 2 gives a SignWidth of 400 and a SignHeight of 200.
	const FVector PlaneSize = mSignProxyPlane->GetComponentScale() * 100.;
	Material->SetScalarParameterValue( TEXT( "SignHeight" ), static_cast<float>( PlaneSize.Y ) );
	Material->SetScalarParameterValue( TEXT( "SignWidth" ), static_cast<float>( PlaneSize.X ) );

	const UMaterialInterface* const Background = GetBackground( signData );
	Material->SetScalarParameterValue( TEXT( "UseBackgroundTexture" ), Background ? 1.f : 0.f );
	if( !Background )
	{
		return Material;
	}

	TArray<UTexture*> Textures;
	Background->GetUsedTextures( Textures, EMaterialQualityLevel::Num, true, GMaxRHIFeatureLevel, true );
	Material->SetTextureParameterValue( TEXT( "BackgroundTexture" ), Textures.IsEmpty() ? nullptr : Cast<UTexture2D>( Textures[ 0 ] ) );
	Material->SetVectorParameterValue( TEXT( "BackgroundTextureColor" ), mAuxilaryColor );
	for( const FName Name :
		{ FName( "Animate" ), FName( "FillMode" ), FName( "FitScale" ), FName( "TileHeight" ), FName( "TileWidth" ), FName( "BackgroundType" ) } )
	{
		// A parameter that the background lacks is passed on as 0.
		float Value = 0.f;
		Background->GetScalarParameterValue( Name, Value );
		Material->SetScalarParameterValue( Name, Value );
	}
	return Material;
}

void AKRBuildableWidgetSign::CaptureFace()
{
	AKRSignSubsystem* const Subsystem = AKRSignSubsystem::Find( this );
	// The key is read now, not when the timer was set, so content that changed in between is
	// looked up under its new key.
	UWidgetComponent* const Component = Subsystem ? Subsystem->GetWidgetByGUID( mActiveGUID ) : nullptr;
	if( !Component )
	{
		return;
	}

	Component->RequestRedraw();
	if( UTextureRenderTarget2D* const RenderTarget = Component->GetRenderTarget() )
	{
		Subsystem->SetNewRenderTarget( mActiveGUID, RenderTarget,
			[ & ]
			{
				if( UMaterialInstanceDynamic* const Material = Cast<UMaterialInstanceDynamic>( mSignProxyPlane->GetMaterial( 0 ) ) )
				{
					SetupMaterialInstanceForProxyPlane( Material, RenderTarget );
				}
			} );
	}
	// Manual redraw stops the component from drawing each frame. It is set one tick later so that
	// the redraw requested above still happens, and the weak lambda does not run if the component
	// is gone by then.
	GetWorldTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( Component, [ Component ] { Component->SetManuallyRedraw( true ); } ) );
}

/** Returns the whole part of a level of glow. Players can send any finite level, so it is limited before it becomes an integer. */
static int32 TruncateGlowLevel( float emissive ) { return FMath::TruncToInt32( FMath::Clamp( emissive, 0.f, 255.f ) ); }

void AKRBuildableWidgetSign::SetupMaterialInstanceForProxyPlane( UMaterialInstanceDynamic* material, UTextureRenderTarget2D* renderTarget )
{
	material->SetTextureParameterValue( TEXT( "Texture" ), renderTarget );
	material->SetVectorParameterValue( TEXT( "Background" ), mBackgroundColor );
	material->SetScalarParameterValue( TEXT( "Emission" ), GetAdjustedEmissiveValue( TruncateGlowLevel( mEmissive ) ) );
	material->SetScalarParameterValue( TEXT( "Glossiness" ), mGlossiness );
}

float AKRBuildableWidgetSign::GetAdjustedEmissiveValue( int32 level ) const
{
	// An emissive of 2.7 arrives here as 2 and glows with 5. Levels outside 1 to 3 do not glow.
	switch( level )
	{
	case 1: return 1.f;
	case 2: return 5.f;
	case 3: return 10.f;
	default: return 0.f;
	}
}

bool AKRBuildableWidgetSign::IsEmissiveOnly( const FPrefabSignData& signData, TSubclassOf<UKRSignPrefabWidget> layoutClass )
{
	// The negated comparison is also true for NaN, which thus counts as no glow.
	if( layoutClass.GetDefaultObject()->bContainsIcon || !( signData.Emissive > 0.f ) )
	{
		return false;
	}
	bool HasText = false;
	for( const auto& [ Name, Text ] : signData.TextElementData )
	{
		HasText |= !Text.IsEmpty();
	}
	// Text that nearly has the colour of the background cannot be read, so a widget would add
	// nothing. Each channel may differ by 0.01.
	return !HasText || signData.ForegroundColor.Equals( signData.BackgroundColor, 0.01f );
}

void AKRBuildableWidgetSign::ConvertToEmissiveOnly( const FPrefabSignData& signData ) const
{
	const FLinearColor& Color = signData.BackgroundColor;
	mSignProxyPlane->SetMaterial( 0, mEmissiveOnlySignMaterial );
	// The colour goes to slots 0 to 2 and the glow to slot 3. As these values belong to the
	// component, signs can share one material without an instance each.
	mSignProxyPlane->SetCustomPrimitiveDataVector3( 0, FVector( Color.R, Color.G, Color.B ) );
	mSignProxyPlane->SetCustomPrimitiveDataFloat( 3, GetAdjustedEmissiveValue( TruncateGlowLevel( mEmissive ) ) );
}

// Null if the sign names no background, the database is missing or the icon is not a material.
UMaterialInterface* AKRBuildableWidgetSign::GetBackground( const FPrefabSignData& signData ) const
{
	const int32* const IconID = signData.IconElementData.Find( TEXT( "{BG}Background" ) );
	const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() );
	return IconID && Icons ? Cast<UMaterialInterface>( Icons->GetIconTextureFromIconID( *IconID ) ) : nullptr;
}

bool AKRBuildableWidgetSign::ShouldPrefabSignTick( const FPrefabSignData& signData ) const
{
	const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( GetWorld() );
	// As long as the database cannot tell whether an icon is animated, the answer is to tick.
	if( !Icons || !Icons->IsInitialized() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Icon Database Subsystem not initialized by the time Sign '%s' is being updated" ), *GetFullName() );
		return true;
	}
	for( const auto& [ Name, IconID ] : signData.IconElementData )
	{
		if( FIconData Icon; Icons->GetIconDataForIconID( IconID, Icon ) && Icon.Animated )
		{
			return true;
		}
	}
	return false;
}
