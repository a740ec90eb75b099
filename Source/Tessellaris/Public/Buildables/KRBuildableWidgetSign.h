#pragma once

#include "Buildables/KRBuildableSignBase.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Signs/KRSignData.h"
#include "KRBuildableWidgetSign.generated.h"

class AKRSignSubsystem;
class UMaterialInstanceDynamic;
class UMaterialInterface;
class UTextureRenderTarget2D;
class UWidgetComponent;

/**
 * A sign whose face is a layout widget with texts, icons and colours.
 *
 * The server holds the content, and replicates only its version. A client that meets the sign, or sees the version change, asks for the content
 * through the sign subsystem. Signs of equal content share one drawn face.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWidgetSign : public AKRBuildableSignBase, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildableWidgetSign();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	void OnBuildEffectFinished() override;
	void OnBuildEffectActorFinished() override;
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PreSerializedToBlueprint() override;
	void PostSerializedToBlueprint() override;
	void PostSerializedFromBlueprint( bool isBlueprintWorld = false ) override;

	// IKRFactoryClipboardInterface
	bool CanUseFactoryClipboard_Implementation() override { return true; }
	TSubclassOf<UKRFactoryClipboardSettings> GetClipboardSettingsClass_Implementation() override { return UKRSignClipboardSettings::StaticClass(); }
	UKRFactoryClipboardSettings* CopySettings_Implementation() override;
	bool PasteSettings_Implementation( UKRFactoryClipboardSettings* settings ) override;

	// IKRSignInterface and IKRSignificanceInterface
	TSubclassOf<UKRSignTypeDescriptor> GetSignTypeDescriptor_Implementation() override;
	FVector2D GetSignDimensions_Implementation() override { return FVector2D( mSignDrawSize.X, mSignDrawSize.Y ); }
	float GetSignificanceRange() override { return mGainSignificanceDistance; }

	// The content

	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void GetSignPrefabData( FPrefabSignData& out_signData ) const;
	/**
	 * Applies new content and shows it. The server publishes it, and a client sends it to the server unless it came from there.
	 * Elements that the content does not name stay as they are. Its texts may be cut, as MergeTexts says.
	 */
	UFUNCTION( BlueprintCallable, Category = "Sign" )
	void SetPrefabSignData( UPARAM( ref ) FPrefabSignData& signData );
	/** Copies newTexts into texts. A text under a name that texts does not have yet is first cut to 100 characters, in newTexts itself. */
	static void MergeTexts( TMap<FString, FString>& texts, TMap<FString, FString>& newTexts );
	uint8 GetDataVersion() const { return mDataVersion; }

	// The face. A dedicated server draws none.

	/** Shows the content, through the preset of an equal sign if there is one. */
	void UpdateSignElements( const FPrefabSignData& signData );
	/** Returns the key of the preset for this content. */
	static uint32 GenerateGUID( const FPrefabSignData& signData, UClass* layoutClass, FVector2D drawSize );
	/** Returns whether the face is plain light: it glows, and has neither an icon nor a readable text. */
	static bool IsEmissiveOnly( const FPrefabSignData& signData, TSubclassOf<UKRSignPrefabWidget> layoutClass );
	/** Returns the material that the content has as its background icon, or null. */
	UMaterialInterface* GetBackground( const FPrefabSignData& signData ) const;
	/** Returns whether the face must be redrawn over time, because an icon is animated or the icons are not known yet. */
	bool ShouldPrefabSignTick( const FPrefabSignData& signData ) const;

	/** The plane on which the face is shown. */
	UPROPERTY( VisibleAnywhere, Category = "Sign" )
	TObjectPtr<UStaticMeshComponent> mSignProxyPlane;

protected:
	/** Returns how brightly the materials shine for a level of glow. */
	virtual float GetAdjustedEmissiveValue( int32 level ) const;
	/** Shows the face as plain light in the background colour. */
	virtual void ConvertToEmissiveOnly( const FPrefabSignData& signData ) const;
	/** Hands the drawn face to the material of the plane. */
	virtual void SetupMaterialInstanceForProxyPlane( UMaterialInstanceDynamic* material, UTextureRenderTarget2D* renderTarget );

	UFUNCTION()
	void OnRep_SignDataDirty();

	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	TSubclassOf<UKRSignTypeDescriptor> mSignTypeDescriptor;

	/** The layout widget that was last created for this sign. */
	UPROPERTY()
	TObjectPtr<UKRSignPrefabWidget> mPrefabLayout;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mGainSignificanceDistance = 10000.f;

	// The live elements, by their names.
	UPROPERTY()
	TMap<FString, FString> mTextElementToDataMap;

	UPROPERTY()
	TMap<FString, FText> mTextElementToLocDataMap;

	UPROPERTY()
	TMap<FString, int32> mIconElementToDataMap;

	/** The material with which the widget is drawn. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	TObjectPtr<UMaterialInterface> mWidgetMaterial;

	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	TObjectPtr<UMaterialInterface> mEmissiveOnlySignMaterial;

	/** The parent of the material that shows a drawn face on the plane. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	TObjectPtr<UMaterialInterface> mDefaultSignMaterial;

	/** In pixels. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	FIntPoint mSignDrawSize = FIntPoint::ZeroValue;

	/** A widget class that is loaded together with the sign's class. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign" )
	TSubclassOf<UObject> mWidgetClass;

	/** A sign without a layout counts as new, and gets the defaults of its type. */
	UPROPERTY( SaveGame )
	TSoftClassPtr<UKRSignPrefabWidget> mSoftActivePrefabLayout;

	/** The layout of older saves. */
	UPROPERTY( SaveGame )
	FKRSignPrefabLayoutWidgetConversionHelper mActivePrefabLayout;

	// The elements as they were last saved or loaded.
	UPROPERTY( SaveGame )
	TArray<FPrefabTextElementSaveData> mPrefabTextElementSaveData;

	UPROPERTY( SaveGame )
	TArray<FPrefabIconElementSaveData> mPrefabIconElementSaveData;

	/** Filled only while the sign is written to a blueprint or read from one. */
	UPROPERTY( SaveGame )
	TArray<FGlobalPrefabIconElementSaveData> mGlobalPrefabIconElementSaveData;

	UPROPERTY( SaveGame )
	FLinearColor mForegroundColor = FLinearColor::Black;

	UPROPERTY( SaveGame )
	FLinearColor mBackgroundColor = FLinearColor::Black;

	UPROPERTY( SaveGame )
	FLinearColor mAuxilaryColor = FLinearColor::Black;

	UPROPERTY( SaveGame )
	float mEmissive = 1.f;

	UPROPERTY( SaveGame )
	float mGlossiness = 0.f;

	/** Counts the changes of the content, and wraps around. */
	UPROPERTY( ReplicatedUsing = OnRep_SignDataDirty )
	uint8 mDataVersion = 0;

private:
	friend class AKRSignSubsystem;

	/** Gives a new sign the defaults of its type. The server then publishes the content. */
	void InitializeSignPrefabData();
	void WaitForClientSubsystemsToInitializeSignPrefabData();
	void FillDefaults( const UKRSignTypeDescriptor& type );
	void PublishContent();
	void TakeLayoutOfOlderSave();

	// The steps of UpdateSignElements.
	void RedrawContent();
	void ReleasePreset( AKRSignSubsystem& subsystem );
	UWidgetComponent* CreateFaceWidget( AKRSignSubsystem& subsystem, const FPrefabSignData& signData, UClass* layoutClass );
	UMaterialInstanceDynamic* CreateFaceMaterial( AKRSignSubsystem& subsystem, const FPrefabSignData& signData ) const;
	void CaptureFace();

	uint32 mActiveGUID = 0;

	/** Whether the sign is in the subsystem's list and in its queue, which spares the subsystem a search of them. */
	bool mIsListedInSubsystem = false;
	bool mIsQueuedForRequest = false;
};
