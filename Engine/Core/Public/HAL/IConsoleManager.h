#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"
#include "Delegates/Delegate.h"
#include "Templates/Function.h"

#include <atomic>
#include <type_traits>

class FOutputDevice;
class IConsoleCommand;
class IConsoleVariable;
class UWorld;

/** Flags of a console object. The highest byte tells who set its value last. */
enum EConsoleVariableFlags : uint32
{
	ECVF_FlagMask = 0x0000ffff,
	ECVF_Default = 0x0,
	ECVF_Cheat = 0x1, // the console cannot change it in a shipped build
	ECVF_ReadOnly = 0x4, // the console cannot change it, but code can
	ECVF_RenderThreadSafe = 0x20,
	ECVF_Scalability = 0x40,
	ECVF_ScalabilityGroup = 0x80,

	// Priorities. A value cannot be changed by somebody who stands earlier in this list than the one who set it last.
	ECVF_SetByMask = 0xff000000,
	ECVF_SetByConstructor = 0x00000000,
	ECVF_SetByScalability = 0x01000000,
	ECVF_SetByGameSetting = 0x02000000,
	ECVF_SetByProjectSetting = 0x03000000,
	ECVF_SetBySystemSettingsIni = 0x04000000,
	ECVF_SetByDeviceProfile = 0x05000000,
	ECVF_SetByConsoleVariablesIni = 0x06000000,
	ECVF_SetByCommandline = 0x07000000,
	ECVF_SetByCode = 0x08000000,
	ECVF_SetByConsole = 0x09000000
};

CORE_API const TCHAR* GetConsoleVariableSetByName(EConsoleVariableFlags InSetBy);

DECLARE_DELEGATE_OneParam(FConsoleVariableDelegate, IConsoleVariable*);
DECLARE_MULTICAST_DELEGATE_OneParam(FConsoleVariableMulticastDelegate, IConsoleVariable*);
DECLARE_DELEGATE(FConsoleCommandDelegate);
DECLARE_DELEGATE_OneParam(FConsoleCommandWithArgsDelegate, const TArray<FString>&);
DECLARE_DELEGATE_OneParam(FConsoleCommandWithWorldDelegate, UWorld*);
DECLARE_DELEGATE_TwoParams(FConsoleCommandWithWorldAndArgsDelegate, const TArray<FString>&, UWorld*);
DECLARE_DELEGATE_OneParam(FConsoleCommandWithOutputDeviceDelegate, FOutputDevice&);
DECLARE_DELEGATE_ThreeParams(FConsoleCommandWithWorldArgsAndOutputDeviceDelegate, const TArray<FString>&, UWorld*, FOutputDevice&);

/** A variable or a command that the console finds by its name. */
class CORE_API IConsoleObject
{
public:
	virtual ~IConsoleObject() = default;

	virtual const FString& GetName() const = 0;
	virtual const TCHAR* GetHelp() const = 0;
	virtual EConsoleVariableFlags GetFlags() const = 0;
	virtual void SetFlags(EConsoleVariableFlags Value) = 0;
	void ClearFlags(EConsoleVariableFlags Value) { SetFlags(EConsoleVariableFlags(uint32(GetFlags()) & ~uint32(Value))); }
	bool TestFlags(EConsoleVariableFlags Value) const { return (uint32(GetFlags()) & uint32(Value)) != 0; }

	virtual IConsoleVariable* AsVariable() { return nullptr; }
	virtual IConsoleCommand* AsCommand() { return nullptr; }
};

/** The value of a variable that the console manager owns. Any thread may read it, and only the game thread writes it. */
template<typename T> class TConsoleVariableData final
{
public:
	explicit TConsoleVariableData(T DefaultValue)
		: Value(DefaultValue)
	{}

	T GetValueOnGameThread() const { return Value.load(std::memory_order_relaxed); }
	T GetValueOnAnyThread(bool bForceGameThread = false) const { return GetValueOnGameThread(); }

private:
	template<typename> friend class TConsoleVariable;

	void SetValue(T NewValue) { Value.store(NewValue, std::memory_order_relaxed); }

	std::atomic<T> Value;
};

template<> class CORE_API TConsoleVariableData<FString>
{
public:
	explicit TConsoleVariableData(const FString& DefaultValue)
		: Value(DefaultValue)
	{}

	FString GetValueOnGameThread() const;
	FString GetValueOnAnyThread(bool bForceGameThread = false) const { return GetValueOnGameThread(); }

private:
	template<typename> friend class TConsoleVariable;

	void SetValue(const FString& NewValue);

	FString Value;
};

/** A named value that the console, the configuration and the command line can change. */
class CORE_API IConsoleVariable : public IConsoleObject
{
public:
	/** Sets the value. Does nothing if somebody with a higher priority has set it. A text that is not a number counts as 0. */
	virtual void Set(const TCHAR* InValue, EConsoleVariableFlags SetBy = ECVF_SetByCode) = 0;
	void Set(bool InValue, EConsoleVariableFlags SetBy = ECVF_SetByCode) { Set(InValue ? TEXT("1") : TEXT("0"), SetBy); }
	void Set(int32 InValue, EConsoleVariableFlags SetBy = ECVF_SetByCode);
	void Set(float InValue, EConsoleVariableFlags SetBy = ECVF_SetByCode);
	void Set(const FString& InValue, EConsoleVariableFlags SetBy = ECVF_SetByCode) { Set(*InValue, SetBy); }

	/** Sets the value with the priority of whoever set it last. */
	template<typename T> void SetWithCurrentPriority(const T& InValue) { Set(InValue, EConsoleVariableFlags(uint32(GetFlags()) & ECVF_SetByMask)); }

	virtual bool GetBool() const = 0;
	virtual int32 GetInt() const = 0;
	virtual float GetFloat() const = 0;
	virtual FString GetString() const = 0;
	/** Returns the value that the variable was registered with. */
	virtual FString GetDefaultValue() const = 0;

	virtual bool IsVariableBool() const { return false; }
	virtual bool IsVariableInt() const { return false; }
	virtual bool IsVariableFloat() const { return false; }
	virtual bool IsVariableString() const { return false; }

	virtual TConsoleVariableData<bool>* AsVariableBool() { return nullptr; }
	virtual TConsoleVariableData<int32>* AsVariableInt() { return nullptr; }
	virtual TConsoleVariableData<float>* AsVariableFloat() { return nullptr; }
	virtual TConsoleVariableData<FString>* AsVariableString() { return nullptr; }

	virtual FConsoleVariableMulticastDelegate& OnChangedDelegate() = 0;

	IConsoleVariable* AsVariable() override { return this; }
};

/** A named action with arguments. */
class CORE_API IConsoleCommand : public IConsoleObject
{
public:
	virtual bool Execute(const TArray<FString>& Args, UWorld* InWorld, FOutputDevice& OutputDevice) = 0;

	IConsoleCommand* AsCommand() override { return this; }
};

/** Identifies a registered sink. */
struct FConsoleVariableSinkHandle
{
	int32 Id = 0;
};

/**
 * Finds all console objects by their name, ignoring case. It is created when it is first used, because static objects
 * register before the engine exists. Two registrations of one name share one variable, which lives until both are removed.
 */
class CORE_API IConsoleManager
{
public:
	static IConsoleManager& Get();
	virtual ~IConsoleManager() = default;

	/** If the name belongs to an object of another type, logs that, and the new variable hides the old object. */
	virtual IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, bool DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, int32 DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, float DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, const FString& DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, const TCHAR* DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default)
	{
		return RegisterConsoleVariable(Name, FString(DefaultValue), Help, Flags);
	}

	/** Keeps the value in RefValue, which must outlive the registration. */
	virtual IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, bool& RefValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, int32& RefValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, float& RefValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;
	virtual IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, FString& RefValue, const TCHAR* Help, uint32 Flags = ECVF_Default) = 0;

	/** Registers a command. It hides an earlier command of the same name until it is unregistered. */
	virtual IConsoleCommand* RegisterConsoleCommand(
		const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldArgsAndOutputDeviceDelegate& Command, uint32 Flags = ECVF_Default) = 0;
	IConsoleCommand* RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandDelegate& Command, uint32 Flags = ECVF_Default);
	IConsoleCommand* RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithArgsDelegate& Command, uint32 Flags = ECVF_Default);
	IConsoleCommand* RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldDelegate& Command, uint32 Flags = ECVF_Default);
	IConsoleCommand* RegisterConsoleCommand(
		const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldAndArgsDelegate& Command, uint32 Flags = ECVF_Default);
	IConsoleCommand* RegisterConsoleCommand(
		const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithOutputDeviceDelegate& Command, uint32 Flags = ECVF_Default);

	/**
	 * Removes one registration, and with the last one the object. With bKeepState, the next registration of the
	 * name gets the value back. BoundValue is the global variable that was bound by this registration, if any.
	 */
	virtual void UnregisterConsoleObject(IConsoleObject* Object, bool bKeepState = true, const void* BoundValue = nullptr) = 0;

	virtual IConsoleObject* FindConsoleObject(const TCHAR* Name, bool bTrackFrequentCalls = true) const = 0;
	IConsoleVariable* FindConsoleVariable(const TCHAR* Name, bool bTrackFrequentCalls = true) const;

	/** Visits the objects in alphabetical order. */
	virtual void ForEachConsoleObjectThatStartsWith(
		TFunctionRef<void(const TCHAR* Name, IConsoleObject* Object)> Visitor, const TCHAR* ThatStartsWith = TEXT("")) const = 0;
	virtual void ForEachConsoleObjectThatContains(TFunctionRef<void(const TCHAR* Name, IConsoleObject* Object)> Visitor, const TCHAR* ThatContains) const = 0;

	/** Sets a variable by its name. If it is not registered yet, it gets the value when it is. */
	virtual void SetOrRemember(const TCHAR* Name, const TCHAR* Value, EConsoleVariableFlags SetBy) = 0;

	/** Registers a function that runs once at first, and then once in each frame in which any variable has changed. */
	virtual FConsoleVariableSinkHandle RegisterConsoleVariableSink_Handle(const FConsoleCommandDelegate& Command) = 0;
	virtual void UnregisterConsoleVariableSink_Handle(FConsoleVariableSinkHandle Handle) = 0;
	/** Calls the sinks if a variable has changed. The host program calls it on the game thread at the start of each frame. */
	virtual void CallAllConsoleVariableSinks() = 0;

	/**
	 * Runs a line of the console: "name" shows a variable, "name ?" shows its help, and "name value" sets it. A command gets the
	 * words after its name. Returns false if the name is unknown.
	 */
	virtual bool ProcessUserConsoleInput(const TCHAR* Input, FOutputDevice& Ar, UWorld* InWorld) = 0;
};

/** Registers a console object, and unregisters it when this object is destroyed. Static ones last until their library is unloaded. */
class CORE_API FAutoConsoleObject
{
public:
	FAutoConsoleObject(const FAutoConsoleObject&) = delete;
	FAutoConsoleObject& operator=(const FAutoConsoleObject&) = delete;

protected:
	explicit FAutoConsoleObject(IConsoleObject* InTarget, const void* InBoundValue = nullptr)
		: Target(InTarget)
		, BoundValue(InBoundValue)
	{}
	~FAutoConsoleObject();

	IConsoleObject* Target;

private:
	const void* BoundValue;
};

/** Registers a variable whose value the console manager keeps. It is a bool, int32, float or FString. */
template<typename T> class TAutoConsoleVariable : public FAutoConsoleObject
{
public:
	TAutoConsoleVariable(const TCHAR* Name, const T& DefaultValue, const TCHAR* Help, uint32 Flags = ECVF_Default)
		: FAutoConsoleObject(IConsoleManager::Get().RegisterConsoleVariable(Name, DefaultValue, Help, Flags))
		, Ref(FindData(Target->AsVariable()))
	{}

	TAutoConsoleVariable(const TCHAR* Name, const T& DefaultValue, const TCHAR* Help, const FConsoleVariableDelegate& Callback, uint32 Flags = ECVF_Default)
		: TAutoConsoleVariable(Name, DefaultValue, Help, Flags)
	{
		Listener = AsVariable()->OnChangedDelegate().Add(Callback);
	}

	~TAutoConsoleVariable()
	{
		if (Listener.IsValid())
		{
			AsVariable()->OnChangedDelegate().Remove(Listener);
		}
	}

	T GetValueOnGameThread() const { return Ref->GetValueOnGameThread(); }
	T GetValueOnAnyThread(bool bForceGameThread = false) const { return Ref->GetValueOnAnyThread(bForceGameThread); }

	IConsoleVariable* AsVariable() { return Target->AsVariable(); }
	IConsoleVariable* operator->() { return AsVariable(); }
	const IConsoleVariable* operator->() const { return Target->AsVariable(); }

private:
	static TConsoleVariableData<T>* FindData(IConsoleVariable* Variable)
	{
		if constexpr (std::is_same_v<T, bool>)
		{
			return Variable->AsVariableBool();
		}
		else if constexpr (std::is_same_v<T, int32>)
		{
			return Variable->AsVariableInt();
		}
		else if constexpr (std::is_same_v<T, float>)
		{
			return Variable->AsVariableFloat();
		}
		else
		{
			return Variable->AsVariableString();
		}
	}

	TConsoleVariableData<T>* Ref;
	FDelegateHandle Listener;
};

/** Registers a variable whose value is kept in a global variable. */
class CORE_API FAutoConsoleVariableRef : public FAutoConsoleObject
{
public:
	template<typename T>
	FAutoConsoleVariableRef(const TCHAR* Name, T& RefValue, const TCHAR* Help, uint32 Flags = ECVF_Default)
		: FAutoConsoleObject(IConsoleManager::Get().RegisterConsoleVariableRef(Name, RefValue, Help, Flags), &RefValue)
	{}

	template<typename T>
	FAutoConsoleVariableRef(const TCHAR* Name, T& RefValue, const TCHAR* Help, const FConsoleVariableDelegate& Callback, uint32 Flags = ECVF_Default)
		: FAutoConsoleVariableRef(Name, RefValue, Help, Flags)
	{
		Listener = AsVariable()->OnChangedDelegate().Add(Callback);
	}

	~FAutoConsoleVariableRef();

	IConsoleVariable* AsVariable() { return Target->AsVariable(); }
	IConsoleVariable* operator->() { return AsVariable(); }

private:
	FDelegateHandle Listener;
};

/** Registers a command. It takes any of the functions that the console manager takes. */
class FAutoConsoleCommand : public FAutoConsoleObject
{
public:
	template<typename DelegateType>
	FAutoConsoleCommand(const TCHAR* Name, const TCHAR* Help, const DelegateType& Command, uint32 Flags = ECVF_Default)
		: FAutoConsoleObject(IConsoleManager::Get().RegisterConsoleCommand(Name, Help, Command, Flags))
	{}
};
using FAutoConsoleCommandWithWorld = FAutoConsoleCommand;
using FAutoConsoleCommandWithWorldAndArgs = FAutoConsoleCommand;

/** Registers a sink, and unregisters it when this object is destroyed. */
class FAutoConsoleVariableSink
{
public:
	explicit FAutoConsoleVariableSink(const FConsoleCommandDelegate& Command)
		: Handle(IConsoleManager::Get().RegisterConsoleVariableSink_Handle(Command))
	{}
	~FAutoConsoleVariableSink() { IConsoleManager::Get().UnregisterConsoleVariableSink_Handle(Handle); }
	FAutoConsoleVariableSink(const FAutoConsoleVariableSink&) = delete;
	FAutoConsoleVariableSink& operator=(const FAutoConsoleVariableSink&) = delete;

private:
	const FConsoleVariableSinkHandle Handle;
};
