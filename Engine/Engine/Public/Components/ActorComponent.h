/*
 * Gives the parts of an actor a life cycle, a tick and a share in replication. Registration ties a
 * component to a world, while creation, initialisation and play are stages of their own, each
 * recorded in a private bit that outsiders read through a getter. Subclasses take part by
 * overriding the virtual functions of these stages. Activation is a separate switch, which is
 * replicated, as is the flag that says whether the component replicates.
 */
#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/EngineTypes.h"
#include "UObject/CoreNetTypes.h"
#include "UObject/Object.h"
#include "UObject/ScriptDelegates.h"
#include "ActorComponent.generated.h"

class AActor;
class UActorComponent;
class UAssetUserData;
class UWorld;

// Dynamic delegates can be bound in Blueprints, and a C++ handler has to be a UFUNCTION. The
// macros take the type and the name of a parameter as separate arguments.
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FActorComponentActivatedSignature, UActorComponent*, Component, bool, bReset);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FActorComponentDeactivateSignature, UActorComponent*, Component);

/**
 * The base class of an actor's components.
 *
 * A component can tick while it is registered with its world. It is initialised once, before its actor begins play, and uninitialised when play ends.
 */
UCLASS(DefaultToInstanced, BlueprintType, abstract, meta=(ShortTooltip="An ActorComponent is a reusable component that can be added to any actor."), config=Engine)
class ENGINE_API UActorComponent : public UObject
{
	GENERATED_BODY()

public:
	UActorComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(EditDefaultsOnly, Category="ComponentTick")
	FActorComponentTickFunction PrimaryComponentTick;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Tags)
	TArray<FName> ComponentTags;

	UPROPERTY()
	EComponentCreationMethod CreationMethod;

	/** InitializeComponent and UninitializeComponent are called only if this is set. */
	uint8 bWantsInitializeComponent : 1;
	// The one-bit flags have no initialisers here. The memory of a UObject starts zeroed, so a
	// flag that has to start as true must be set in a constructor.
	uint8 bAutoRegister : 1;
	uint8 bTickInEditor : 1;
	uint8 bNeverNeedsRenderUpdate : 1;
	uint8 bNavigationRelevant : 1;

	/** Whether the component has the same name on server and client, so that it can be referenced by name. */
	UPROPERTY()
	uint8 bNetAddressable : 1;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Activation)
	uint8 bAutoActivate : 1;

	UPROPERTY(EditDefaultsOnly, Category=Variable)
	uint8 bEditableWhenInherited : 1;

	UPROPERTY(BlueprintAssignable, Category="Components|Activation")
	FActorComponentActivatedSignature OnComponentActivated;

	UPROPERTY(BlueprintAssignable, Category="Components|Activation")
	FActorComponentDeactivateSignature OnComponentDeactivated;

	// --- Lifecycle ---

	UFUNCTION(BlueprintCallable, Category="Components")
	AActor* GetOwner() const { return OwnerPrivate; }
	// Returns null if there is no owner or if it is not a T, so callers that are unsure of the
	// owner's class have to check the result.
	template<class T> T* GetOwner() const { return Cast<T>(OwnerPrivate); }
	ENetRole GetOwnerRole() const;
	virtual UWorld* GetWorld() const override final;
	class ULevel* GetComponentLevel() const;

	/** Registers the component with its owner's world. At run time, it is also initialised and begins play if its owner already has. */
	void RegisterComponent();
	void RegisterComponentWithWorld(UWorld* InWorld);
	void UnregisterComponent();
	void ReregisterComponent();
	bool IsRegistered() const { return bRegistered; }
	virtual bool AllowReregistration() const { return true; }
	/** Ends the component's play, removes it from its owner and marks it as garbage. Does nothing if it is already being destroyed. */
	virtual void DestroyComponent(bool bPromoteChildren = false);
	bool IsBeingDestroyed() const { return bIsBeingDestroyed; }
	// Judges by CreationMethod alone, so the answer is only as good as the value that was stored
	// there when the component was made.
	bool IsDefaultSubobject() const { return CreationMethod == EComponentCreationMethod::Native; }

	virtual void InitializeComponent();
	virtual void UninitializeComponent();
	virtual void BeginPlay();
	virtual void EndPlay(const EEndPlayReason::Type EndPlayReason);
	virtual void OnComponentCreated();
	virtual void OnComponentDestroyed(bool bDestroyingHierarchy) {}
	virtual bool ShouldCreateRenderState() const { return false; }
	virtual bool ShouldCreatePhysicsState() const { return false; }
	bool HasBeenCreated() const { return bHasBeenCreated; }
	bool HasBeenInitialized() const { return bHasBeenInitialized; }
	bool HasBegunPlay() const { return bHasBegunPlay; }

	// --- Activation ---

	UFUNCTION(BlueprintCallable, Category="Components|Activation", meta=(UnsafeDuringActorConstruction="true"))
	virtual void Activate(bool bReset = false);
	UFUNCTION(BlueprintCallable, Category="Components|Activation")
	virtual void Deactivate();
	UFUNCTION(BlueprintCallable, Category="Components|Activation")
	virtual void SetActive(bool bNewActive, bool bReset = false);
	UFUNCTION(BlueprintCallable, Category="Components|Activation")
	bool IsActive() const { return bIsActive; }
	// Only stores the setting. It neither activates nor deactivates a component that is already in
	// use.
	virtual void SetAutoActivate(bool bNewAutoActivate) { bAutoActivate = bNewAutoActivate; }

	// --- Ticking ---

	virtual void TickComponent(float DeltaTime, enum ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction);
	UFUNCTION(BlueprintCallable, Category="Components|Tick")
	virtual void SetComponentTickEnabled(bool bEnabled);
	UFUNCTION(BlueprintCallable, Category="Components|Tick")
	virtual bool IsComponentTickEnabled() const;
	UFUNCTION(BlueprintCallable, Category="Components|Tick")
	void SetComponentTickInterval(float TickInterval);
	float GetComponentTickInterval() const { return PrimaryComponentTick.TickInterval; }
	void SetTickableWhenPaused(bool bTickableWhenPaused) { PrimaryComponentTick.bTickEvenWhenPaused = bTickableWhenPaused; }
	void RegisterAllComponentTickFunctions(bool bRegister);
	// The tick of a prerequisite runs before that of this component in the same frame, so the
	// component can build on its results.
	void AddTickPrerequisiteActor(AActor* PrerequisiteActor);
	void AddTickPrerequisiteComponent(UActorComponent* PrerequisiteComponent);
	void RemoveTickPrerequisiteActor(AActor* PrerequisiteActor);
	/** Sets up an additional tick function of a subclass. Returns whether it can tick. */
	bool SetupActorComponentTickFunction(FTickFunction* TickFunction);

	// An empty name never matches, even if the list holds one. With the tags None and Door, asking
	// for Door gives true and asking for None gives false.
	UFUNCTION(BlueprintCallable, Category="Components")
	bool ComponentHasTag(FName Tag) const { return !Tag.IsNone() && ComponentTags.Contains(Tag); }

	// --- Render and physics state, which subclasses keep ---

	void MarkRenderStateDirty() {}
	// The functions for the render state have empty bodies. Code that reports its changes can call
	// them at any point, and nothing is queued or rebuilt.
	void MarkRenderTransformDirty() {}
	void MarkRenderInstancesDirty() {}
	void RecreateRenderState_Concurrent() {}
	void CreatePhysicsState(bool bAllowDeferral = false);
	void DestroyPhysicsState();
	void RecreatePhysicsState();
	bool IsPhysicsStateCreated() const { return bPhysicsStateCreated; }
	virtual void OnActorEnableCollisionChanged() {}

	// --- Replication, implemented in ActorReplication.cpp ---

	UFUNCTION(BlueprintCallable, Category="Components|Replication")
	void SetIsReplicated(bool ShouldReplicate);
	// Writes nothing but the flag, which suits a constructor. SetIsReplicated is the function for
	// a component that is already in use.
	void SetIsReplicatedByDefault(bool bNewReplicates) { bReplicates = bNewReplicates; }
	bool GetIsReplicated() const { return bReplicates; }
	virtual bool GetComponentClassCanReplicate() const { return true; }
	// Call this only if server and client create the component under the same name, because a
	// reference by name cannot be resolved otherwise.
	void SetNetAddressable() { bNetAddressable = true; }
	ENetMode GetNetMode() const;
	// Compares exactly: on a listen server, asking for NM_DedicatedServer gives false, although
	// both modes are servers.
	bool IsNetMode(ENetMode Mode) const { return GetNetMode() == Mode; }
	virtual bool IsNameStableForNetworking() const override;
	virtual bool IsSupportedForNetworking() const override;
	// Has to list bReplicates and bIsActive, which are marked as replicated below. An override
	// must call its parent's version, or these are missing from its list.
	virtual void GetLifetimeReplicatedProps(TArray<FLifetimeProperty>& OutLifetimeProps) const override;
	virtual bool ReplicateSubobjects(class UActorChannel* Channel, class FOutBunch* Bunch, struct FReplicationFlags* RepFlags);
	virtual void PreReplication(class IRepChangedPropertyTracker& ChangedPropertyTracker) {}
	void AddReplicatedSubObject(UObject* SubObject, ELifetimeCondition NetCondition = COND_None);
	void RemoveReplicatedSubObject(UObject* SubObject);
	// This and CallRemoteFunction carry remote calls: the first decides whether a call runs here,
	// is sent away or both, and the second sends it.
	virtual int32 GetFunctionCallspace(UFunction* Function, struct FFrame* Stack) override;
	virtual bool CallRemoteFunction(UFunction* Function, void* Parameters, struct FOutParmRec* OutParms, struct FFrame* Stack) override;
	// When this runs on a client, bIsActive already holds the received value. If the server has
	// just activated the component, the base version of ShouldActivate therefore already returns
	// false.
	UFUNCTION()
	virtual void OnRep_IsActive();

	// --- UObject ---

	virtual void PostInitProperties() override;
	virtual void BeginDestroy() override;

	// The three Receive events have no C++ body to write. The header tool generates one that runs
	// the Blueprint's event, and does nothing if the Blueprint lacks it.
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Begin Play"))
	void ReceiveBeginPlay();
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="End Play"))
	void ReceiveEndPlay(EEndPlayReason::Type EndPlayReason);
	UFUNCTION(BlueprintImplementableEvent, meta=(DisplayName="Tick"))
	void ReceiveTick(float DeltaSeconds);

protected:
	virtual void OnRegister();
	virtual void OnUnregister();
	virtual bool ShouldActivate() const { return !IsActive(); }
	virtual void RegisterComponentTickFunctions(bool bRegister);
	// An override of this or of OnDestroyPhysicsState has to call the base version or set the flag
	// itself, because IsPhysicsStateCreated looks at nothing else.
	virtual void OnCreatePhysicsState() { bPhysicsStateCreated = true; }
	virtual void OnDestroyPhysicsState() { bPhysicsStateCreated = false; }
	// The way for subclasses to write the private bIsActive. It broadcasts no delegate and leaves
	// the tick as it is.
	void SetActiveFlag(bool bNewIsActive) { bIsActive = bNewIsActive; }

	uint8 bPhysicsStateCreated : 1;

	UPROPERTY(EditAnywhere, BlueprintReadOnly, Replicated, Category=ComponentReplication, meta=(DisplayName="Component Replicates"))
	uint8 bReplicates : 1;

private:
	// Lets actors and the tick function reach the private flags and the protected hooks, such as
	// OnRegister, which other classes cannot call.
	friend class AActor;
	friend struct FActorComponentTickFunction;

	UPROPERTY(Transient, ReplicatedUsing=OnRep_IsActive)
	uint8 bIsActive : 1;

	// Kept apart from the flags for initialisation and play, because a component can be
	// unregistered and registered again, but is initialised only once.
	uint8 bRegistered : 1;
	uint8 bHasBeenCreated : 1;
	uint8 bHasBeenInitialized : 1;
	uint8 bHasBegunPlay : 1;
	uint8 bIsBeingDestroyed : 1;
	uint8 bTickFunctionsRegistered : 1;

	AActor* OwnerPrivate = nullptr; // The outer actor. It keeps the component alive, not the other way round.
	// Neither of these pointers is a UPROPERTY, so the garbage collector does not follow them and
	// does not clear them when their object goes away.
	UWorld* WorldPrivate = nullptr; // Set while the component is registered.
};
