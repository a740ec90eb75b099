#pragma once

#include "Atmosphere/KRSkySphereSettings.h"
#include "Atmosphere/KRWeatherTypes.h"
#include "Curves/CurveFloat.h"
#include "Curves/CurveLinearColor.h"
#include "Curves/CurvePanningInterface.h"
#include "GameFramework/Actor.h"
#include "Math/RandomStream.h"
#include "Save/KRSaveInterface.h"
#include "KRSkySphere.generated.h"

class ADirectionalLight;
class AKRRainOcclusionActor;
class AKRTimeOfDaySubsystem;
class ASkyLight;
class AVolumetricCloud;
class UMaterialInterface;
class UMaterialParameterCollection;
class USceneCaptureComponent2D;
class UStaticMesh;
class UStaticMeshComponent;
class UTextureRenderTarget2D;

/**
 * The sky of a level. It moves sun and moon by the hour of the day, and runs the weather.
 *
 * The server chooses the weather state, which is replicated and saved. Every machine shows it with a reaction actor of its own.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRSkySphere : public AActor, public IKRSaveInterface, public ICurvePanningInterface
{
	GENERATED_BODY()

public:
	AKRSkySphere();

	void OnConstruction( const FTransform& transform ) override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRSaveInterface
	bool ShouldSave_Implementation() const override { return true; }
	bool NeedTransform_Implementation() override { return false; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override { RepairWeatherIndices(); }

	// Weather

	/** Chooses another state by the weights, makes it current and returns it. It falls back to the default entry if no other is found. */
	UFUNCTION( BlueprintCallable, Category = "Weather" )
	FWeatherChanceEntry GetNewWeatherState();

	/** Makes a state current, and draws its duration. Does nothing for the current state and for an index outside the list. */
	UFUNCTION( BlueprintCallable, Category = "Weather" )
	void SetWeatherState( int32 newTypeID );

	/** Returns an empty entry if the sky has no weather. */
	UFUNCTION( BlueprintPure, Category = "Weather" )
	FWeatherChanceEntry GetCurrentWeatherState() const;
	UFUNCTION( BlueprintPure, Category = "Weather" )
	int32 GetCurrentWeatherStateID() const { return mCurrentSelectedWeather; }
	const TArray<FWeatherChanceEntry>& GetWeatherStates() const { return mWeatherStateList; }

	UFUNCTION( BlueprintPure, Category = "Weather" )
	static bool DoesWeatherEffectNeedOcclusion( const FWeatherChanceEntry& entry ) { return entry.bRequiresOcclusionRenderTarget; }

	/** Stops the weather from changing by itself, or lets it change again. */
	void SetWeatherLocked( bool isLocked ) { mWeatherLocked = isLocked; }

	/** Passes mRainCaptureDistance to the capture and to the rain's materials. Does nothing without their parameter collection. */
	UFUNCTION( BlueprintCallable, Category = "Weather" )
	void UpdateOcclusionDistance();

	// Light

	/** Returns whether the clock and the four level actors are there. Once they were, the answer stays true. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	bool CanUpdate();
	/** Returns whether the sun, the moon, the sky light and the clouds are there. */
	UFUNCTION( BlueprintPure, Category = "Sky" )
	bool CanUpdatePreview() const;
	/** Updates the lights once, as the tick does. For editing. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdatePreview();

	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdateLightRotation();
	/** Returns the direction of a light: its axis, pitched down by the curve's degrees at this hour within the frame of the original rotation. */
	UFUNCTION( BlueprintPure, Category = "Sky" )
	FRotator CalculateLightRotation( FRotator originalRotation, FRotator rotationAxis, const FRuntimeFloatCurve& lightRotationCurve ) const;

	/** Sets the colour and the occlusion tint of the sky light for this hour. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdateCurvesFromTime();

	/** Gives the shadows to the brighter of sun and moon; to the sun if they are equal. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void CalculateDominantLight();
	/** Gives the shadows to a light, and takes the tick interval that belongs to it. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdateDominantLight( ADirectionalLight* light );

	/** Sets all values of the settings from the curves at an hour. */
	void GetSkySphereSettings( float hour, FSkySphereSettings& out_settings ) const;
	/** Gives sun and moon all values of the settings, whether their flags are set or not. */
	UFUNCTION( BlueprintNativeEvent, Category = "Sky" )
	void ApplySkySphereSettings( const FSkySphereSettings& settings );

	/** Sets the strength of the cloud shadows of both sun and moon. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void SetCloudShadowIntensity( float intensity );
	/** Returns the moon's value; 0 without a moon. */
	UFUNCTION( BlueprintPure, Category = "Sky" )
	float GetCloudShadowIntensity() const;

	// The atmosphere updater's factor on the intensities of sun and moon, from 0 to 1.
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	static void SetDirectionalLightIntensityMultiplierOverride( float multiplier );
	UFUNCTION( BlueprintPure, Category = "Sky" )
	static float GetDirectionalLightIntensityMultiplierOverride();

	/** Chooses the material of the sky mesh. */
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdateMaterial( bool withVolumetricClouds );

	UFUNCTION( BlueprintPure, Category = "Sky" )
	static FLinearColor GetColorCurveValue( const FRuntimeCurveLinearColor& curve, float time ) { return curve.GetLinearColorValue( time ); }
	UFUNCTION( BlueprintPure, Category = "Sky" )
	static float GetFloatCurveValue( const FRuntimeFloatCurve& curve, float time ) { return curve.GetRichCurveConst()->Eval( time ); }

	// Content may call these two. The native class has nothing to do for them.
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void UpdateGlobalMaterialCollection() {}
	UFUNCTION( BlueprintCallable, Category = "Sky" )
	void TryUpdateSceneCaptureLocation( bool force ) {}

protected:
	/** The material of the sky with volumetric clouds. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	TObjectPtr<UMaterialInterface> mDefaultMaterial;

	/** The material of the sky without volumetric clouds. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	TObjectPtr<UMaterialInterface> mDefaultLowSpecMaterial;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	TObjectPtr<UStaticMesh> mDefaultMesh;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Sky" )
	TObjectPtr<UStaticMeshComponent> mSkyMeshComponent;

	/** An index into mWeatherStateList. */
	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing = OnRep_OnWeatherChanged, Category = "Weather" )
	int32 mCurrentSelectedWeather = 0;

	/** The reaction actor of each state, for as long as it plays or fades. */
	UPROPERTY( Transient )
	TArray<TWeakObjectPtr<AKRWeatherReaction>> mWeatherReactionActors;

	/** The weather states. An empty list means no weather. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TArray<FWeatherChanceEntry> mWeatherStateList;

	/** The state that is taken when no other can be chosen. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	int32 mDefaultWeatherEntry = 0;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	FFloatInterval mWeatherChangeDelayTime;

	/** Looks straight down, and captures the depth of what keeps off rain. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TObjectPtr<USceneCaptureComponent2D> mRainOcclusionSceneCapture2DComponent;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TObjectPtr<UTextureRenderTarget2D> mRainOcclusionRT;

	/** Receives the parameter "RTOcclusionDistance". */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TObjectPtr<UMaterialParameterCollection> mRainOcclusionMaterialParameterCollection;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TObjectPtr<UMaterialParameterCollection> mTimeOfDayCollection;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Weather" )
	TObjectPtr<AKRRainOcclusionActor> mRainOcclusionActor;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	TSubclassOf<AKRRainOcclusionActor> mDefaultRainOcclusionActorClass;

	/** The width of the rain occlusion capture. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	float mRainCaptureDistance = 10000.f;

	/** For content; the native class does not read it. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Weather" )
	float mSceneCaptureGridSnap = 0.f;

	// Curves over the hour of the day. The two pitch curves are in degrees.

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeCurveLinearColor mSunLightColorCurve;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeCurveLinearColor mMoonLightColorCurve;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeFloatCurve mSunIntensity;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeFloatCurve mMoonIntensity;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeFloatCurve mSunRotationPitch;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeFloatCurve mMoonRotationPitch;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeCurveLinearColor mOcclusionTintColor;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRuntimeCurveLinearColor mSkyLightColor;

	/** The light that casts the shadows now. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Light" )
	TObjectPtr<ADirectionalLight> mCurrentLight;

	// The four actors of the level that the sky drives.

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	TObjectPtr<ASkyLight> mSkyLight;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	TObjectPtr<ADirectionalLight> mSunLight;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	TObjectPtr<ADirectionalLight> mMoonLight;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	TObjectPtr<AVolumetricCloud> mClouds;

	// The frame in which each light turns, and its axis. See CalculateLightRotation.

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRotator mSunOriginRotation = FRotator( 0.0, 45.0, 25.0 );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRotator mMoonOriginRotation = FRotator( 0.0, 45.0, 25.0 );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRotator mSunRotationAxis = FRotator( 55.0, 190.0, 0.0 );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	FRotator mMoonRotationAxis = FRotator( 55.0, 190.0, 0.0 );

	/** The seconds between two ticks while the sun casts the shadows. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	float mDayTickRate = 0.1f;

	/** The seconds between two ticks while the moon casts the shadows. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Light" )
	float mNightTickRate = 0.05f;

private:
	/** Returns the hour of the day; 0 until the clock has been found. */
	float GetHour() const;
	void UpdateLights();

	void BeginWeather();
	void BeginRainOcclusion();
	/** Replaces a default entry outside the list with 0, and a current state outside it with the default entry. */
	void RepairWeatherIndices();
	/** Returns the index of the state that follows the current one. */
	int32 DrawNextWeatherState() const;
	void StartWeatherReaction();

	/** Ends all reactions, and starts the one of the current state. The server calls it too. */
	UFUNCTION()
	void OnRep_OnWeatherChanged( int32 oldState );

	/** The world time at which the current state began, and the seconds that it lasts. They are not saved, so a load changes the weather. */
	double mWeatherStartTime = 0.0;
	float mWeatherDuration = 0.f;
	/** Draws the durations. */
	FRandomStream mWeatherSeed;
	bool mWeatherLocked = false;

	UPROPERTY( Transient )
	TObjectPtr<AKRTimeOfDaySubsystem> mCachedTimeOfDaySubSystem;

	bool mCanUpdateCached = false;
};
