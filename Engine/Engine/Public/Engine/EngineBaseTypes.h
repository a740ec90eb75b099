#pragma once

#include "CoreMinimal.h"
#include "Async/TaskGraphInterfaces.h"
#include "UObject/Class.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtr.h"
#include "EngineBaseTypes.generated.h"

class AActor;
class FTickSchedule;
class UActorComponent;
class ULevel;
class UWorld;

enum ENetMode
{
	NM_Standalone,
	NM_DedicatedServer,
	NM_ListenServer,
	NM_Client, // Every mode with a lower value has authority over its world.
	NM_MAX,
};

enum ELevelTick
{
	LEVELTICK_TimeOnly = 0,
	LEVELTICK_ViewportsOnly = 1,
	LEVELTICK_All = 2,
	LEVELTICK_PauseTick = 3,
};

namespace EWorldType
{
	enum Type
	{
		None,
		Game,
		Editor,
		PIE,
		EditorPreview,
		GamePreview,
		GameRPC,
		Inactive,
	};
}

UENUM(BlueprintType)
enum ETickingGroup : int
{
	TG_PrePhysics,
	TG_StartPhysics,
	TG_DuringPhysics,
	TG_EndPhysics,
	TG_PostPhysics,
	TG_PostUpdateWork,
	TG_LastDemotable,
	TG_NewlySpawned,
	TG_MAX,
};

UENUM(BlueprintType)
enum EInputEvent : int
{
	IE_Pressed = 0,
	IE_Released = 1,
	IE_Repeat = 2,
	IE_DoubleClick = 3,
	IE_Axis = 4,
	IE_MAX = 5,
};

UENUM(BlueprintType)
enum class EMouseCaptureMode : uint8
{
	NoCapture,
	CapturePermanently,
	CapturePermanently_IncludingInitialMouseDown,
	CaptureDuringMouseDown,
	CaptureDuringRightMouseDown,
};

UENUM(BlueprintType)
enum class EMouseLockMode : uint8
{
	DoNotLock,
	LockOnCapture,
	LockAlways,
	LockInFullscreen,
};

UENUM(BlueprintType)
namespace ETravelFailure
{
	enum Type : int
	{
		NoLevel,
		LoadMapFailure,
		InvalidURL,
		PackageMissing,
		PackageVersion,
		NoDownload,
		TravelFailure,
		CheatCommands,
		PendingNetGameCreateFailure,
		CloudSaveFailure,
		ServerTravelFailure,
		ClientTravelFailure,
	};
}

UENUM(BlueprintType)
enum ETravelType : int
{
	TRAVEL_Absolute, // keeps nothing of the last URL
	TRAVEL_Partial, // keeps the host and the port of the last URL
	TRAVEL_Relative, // also keeps the map and the options that the new URL does not replace
	TRAVEL_MAX,
};

UENUM(BlueprintType)
namespace ENetworkFailure
{
	enum Type : int
	{
		NetDriverAlreadyExists,
		NetDriverCreateFailure,
		NetDriverListenFailure,
		ConnectionLost,
		ConnectionTimeout,
		FailureReceived,
		OutdatedClient,
		OutdatedServer,
		PendingConnectionFailure,
		NetGuidMismatch,
		NetChecksumMismatch,
	};
}

namespace ETravelFailure
{
	ENGINE_API const TCHAR* ToString(ETravelFailure::Type FailureType);
}
namespace ENetworkFailure
{
	ENGINE_API const TCHAR* ToString(ENetworkFailure::Type FailureType);
}

/** A tick function that must run before another one. It is ignored once its object is destroyed. */
USTRUCT()
struct ENGINE_API FTickPrerequisite
{
	GENERATED_USTRUCT_BODY()

	TWeakObjectPtr<UObject> PrerequisiteObject;
	struct FTickFunction* PrerequisiteTickFunction = nullptr;

	FTickPrerequisite() = default;
	FTickPrerequisite(UObject* TargetObject, FTickFunction& TargetTickFunction)
		: PrerequisiteObject(TargetObject)
		, PrerequisiteTickFunction(&TargetTickFunction)
	{}
	bool operator==(const FTickPrerequisite& Other) const
	{
		return PrerequisiteObject == Other.PrerequisiteObject && PrerequisiteTickFunction == Other.PrerequisiteTickFunction;
	}
	FTickFunction* Get() const { return PrerequisiteObject.IsValid() ? PrerequisiteTickFunction : nullptr; }
};

/** A function that is called once per frame, in its tick group. A copy gets the settings, but never the registration. */
USTRUCT()
struct ENGINE_API FTickFunction
{
	GENERATED_USTRUCT_BODY()

	/** The earliest group in which the function runs. A prerequisite in a later group postpones it. */
	UPROPERTY(EditDefaultsOnly, Category=Tick)
	TEnumAsByte<ETickingGroup> TickGroup;

	UPROPERTY(EditDefaultsOnly, Category=Tick)
	TEnumAsByte<ETickingGroup> EndTickGroup;

	UPROPERTY(EditDefaultsOnly, Category=Tick)
	uint8 bTickEvenWhenPaused : 1;

	/** When false the function is never registered. */
	UPROPERTY()
	uint8 bCanEverTick : 1;

	UPROPERTY(EditDefaultsOnly, Category=Tick)
	uint8 bStartWithTickEnabled : 1;

	UPROPERTY(EditDefaultsOnly, Category=Tick)
	uint8 bAllowTickOnDedicatedServer : 1;

	/** Whether the function runs before the others of its group. */
	uint8 bHighPriority : 1;
	uint8 bRunOnAnyThread : 1;

	/** Seconds between two calls; 0 or less for every frame. */
	UPROPERTY(EditDefaultsOnly, Category=Tick)
	float TickInterval;

	FTickFunction();
	FTickFunction(const FTickFunction& Other);
	FTickFunction& operator=(const FTickFunction& Other);
	virtual ~FTickFunction();

	void RegisterTickFunction(ULevel* Level);
	void UnRegisterTickFunction();
	bool IsTickFunctionRegistered() const { return Registration != nullptr; }

	void SetTickFunctionEnable(bool bInEnabled);
	bool IsTickFunctionEnabled() const { return bEnabled; }
	/** Changes the tick interval. The next call comes at most one new interval from now. */
	void UpdateTickIntervalAndCoolDown(float NewTickInterval);

	void AddPrerequisite(UObject* TargetObject, FTickFunction& TargetTickFunction);
	void RemovePrerequisite(UObject* TargetObject, FTickFunction& TargetTickFunction);

	virtual void ExecuteTick(float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent);
	virtual FString DiagnosticMessage();

private:
	friend class FTickSchedule;

	/** The tick schedule's data for a registered function. Its times are on the schedule's own clock, which keeps running while the game is paused. */
	struct FRegistration
	{
		TSharedPtr<FTickSchedule> Schedule; // Shared, so that it outlives its world until all functions have unregistered.
		int32 EnabledIndex = INDEX_NONE;
		int32 QueueIndex = INDEX_NONE; // in the queue of QueueGroup, while it waits there
		ETickingGroup QueueGroup = TG_MAX;
		uint32 QueuedFrame = 0;
		uint32 DoneFrame = 0; // The frame in which the function last ran or is running.
		double NextTime = 0.0; // The time of the next call, if there is an interval.
		double LastTime = -1.0;
	};

	TUniquePtr<FRegistration> Registration;
	TArray<FTickPrerequisite> Prerequisites;
	bool bEnabled = false;
};

template<> struct TStructOpsTypeTraits<FTickFunction> : public TStructOpsTypeTraitsBase2<FTickFunction>
{
	enum
	{
		WithCopy = false
	};
};

/** Calls AActor::TickActor. */
USTRUCT()
struct ENGINE_API FActorTickFunction : public FTickFunction
{
	GENERATED_USTRUCT_BODY()

	AActor* Target = nullptr;

	virtual void ExecuteTick(float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent) override;
	virtual FString DiagnosticMessage() override;
};

template<> struct TStructOpsTypeTraits<FActorTickFunction> : public TStructOpsTypeTraitsBase2<FActorTickFunction>
{
	enum
	{
		WithCopy = false
	};
};

/** Calls UActorComponent::TickComponent. */
USTRUCT()
struct ENGINE_API FActorComponentTickFunction : public FTickFunction
{
	GENERATED_USTRUCT_BODY()

	UActorComponent* Target = nullptr;

	virtual void ExecuteTick(float DeltaTime, ELevelTick TickType, ENamedThreads::Type CurrentThread, const FGraphEventRef& MyCompletionGraphEvent) override;
	virtual FString DiagnosticMessage() override;
};

template<> struct TStructOpsTypeTraits<FActorComponentTickFunction> : public TStructOpsTypeTraitsBase2<FActorComponentTickFunction>
{
	enum
	{
		WithCopy = false
	};
};

/**
 * Names the map or server to travel to, with its options: "[protocol://][host[:port]/]map[?option[=value]]...[#portal]".
 *
 * With the protocol "local", server and clients are in one process and communicate without the system's network.
 */
USTRUCT(BlueprintType)
struct ENGINE_API FURL
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY()
	FString Protocol;

	UPROPERTY()
	FString Host;

	UPROPERTY()
	int32 Port = 0;

	UPROPERTY()
	int32 Valid = 1;

	/** The long package name of the map. */
	UPROPERTY()
	FString Map;

	/** The options, each written as "Key" or "Key=Value". */
	UPROPERTY()
	TArray<FString> Op;

	UPROPERTY()
	FString Portal;

	/** Defaults of the section "URL" of the engine's configuration. */
	struct ENGINE_API FUrlConfig
	{
		FString DefaultProtocol;
		FString DefaultName;
		FString DefaultHost;
		FString DefaultPortal;
		int32 DefaultPort = 7777;
		void Init();
	};
	static FUrlConfig UrlConfig;

	explicit FURL(const TCHAR* Filename = nullptr);
	FURL(const FURL* Base, const TCHAR* TextURL, ETravelType Type);

	bool IsInternal() const;
	bool IsLocalInternal() const;
	/** Finds an option by its case-insensitive key. Returns its value, which follows the first '=', or Default if there is no such option. */
	const TCHAR* GetOption(const TCHAR* Match, const TCHAR* Default) const;
	bool HasOption(const TCHAR* Test) const;
	void AddOption(const TCHAR* Str);
	void RemoveOption(const TCHAR* Key, const TCHAR* Section = nullptr, const FString& Filename = FString());
	FString GetOptionsText() const;
	FString ToString(bool bFullyQualified = false) const;
	FString GetHostPortString() const;
	bool operator==(const FURL& Other) const;

	static void StaticInit();
};

/** The stages that a streaming level goes through while it is loaded, shown, hidden and removed. */
UENUM()
enum class ELevelStreamingState : uint8
{
	Removed,
	Unloaded,
	FailedToLoad,
	Loading,
	LoadedNotVisible,
	MakingVisible,
	LoadedVisible,
	MakingInvisible,
};
