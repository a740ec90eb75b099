/*
 * Turns a name and a list of types into a typedef of TDelegate or TMulticastDelegate, or into a
 * class derived from the latter for events. The lists hold types only, without parameter names.
 * Each macro brings its own semicolon, so a use needs none. Two typedefs with the same signature
 * and policy are one type, so their delegates can be assigned to each other.
 */
#pragma once

#include "Delegates/DelegateBase.h"

// These macros declare delegate types. Their names contain the number of parameters. Those for dynamic delegates are in CoreUObject.

#define DECLARE_DELEGATE(DelegateName) typedef TDelegate<void()> DelegateName;
// The result type comes first, before the name. Such a delegate has no ExecuteIfBound, so the
// caller tests IsBound before Execute. There is no multicast form, because a broadcast returns
// nothing.
#define DECLARE_DELEGATE_RetVal(ReturnValueType, DelegateName) typedef TDelegate<ReturnValueType()> DelegateName;
#define DECLARE_MULTICAST_DELEGATE(DelegateName) typedef TMulticastDelegate<void()> DelegateName;
// The policy makes this a different type from the plain multicast delegate. It locks its list and
// broadcasts over a copy of it.
#define DECLARE_TS_MULTICAST_DELEGATE(DelegateName) typedef TMulticastDelegate<void(), FDefaultTSDelegateUserPolicy> DelegateName;
// An event is a class of its own, so two events with the same signature are different types,
// unlike the typedefs above. It inherits publicly, so the functions for binding and broadcasting
// can be reached from outside of OwningType too.
#define DECLARE_EVENT(OwningType, EventName) \
	class EventName : public TMulticastDelegate<void()> \
	{ \
		friend class OwningType; \
	};
#define DECLARE_DELEGATE_OneParam(DelegateName, Param1Type) typedef TDelegate<void(Param1Type)> DelegateName;
// For example, the arguments bool, FFilter and int32 give a typedef of TDelegate for bool(int32)
// with the name FFilter.
#define DECLARE_DELEGATE_RetVal_OneParam(ReturnValueType, DelegateName, Param1Type) typedef TDelegate<ReturnValueType(Param1Type)> DelegateName;
// With a reference as Param1Type, all bound functions get the caller's own variable, and the
// newest binding sees it first.
#define DECLARE_MULTICAST_DELEGATE_OneParam(DelegateName, Param1Type) typedef TMulticastDelegate<void(Param1Type)> DelegateName;
#define DECLARE_TS_MULTICAST_DELEGATE_OneParam(DelegateName, Param1Type) \
	typedef TMulticastDelegate<void(Param1Type), FDefaultTSDelegateUserPolicy> DelegateName;
#define DECLARE_EVENT_OneParam(OwningType, EventName, Param1Type) \
	class EventName : public TMulticastDelegate<void(Param1Type)> \
	{ \
		friend class OwningType; \
	};
// The preprocessor splits arguments at commas, so a type such as a map with two template arguments
// needs an alias before it can be used here.
#define DECLARE_DELEGATE_TwoParams(DelegateName, Param1Type, Param2Type) typedef TDelegate<void(Param1Type, Param2Type)> DelegateName;
#define DECLARE_DELEGATE_RetVal_TwoParams(ReturnValueType, DelegateName, Param1Type, Param2Type) \
	typedef TDelegate<ReturnValueType(Param1Type, Param2Type)> DelegateName;
#define DECLARE_MULTICAST_DELEGATE_TwoParams(DelegateName, Param1Type, Param2Type) typedef TMulticastDelegate<void(Param1Type, Param2Type)> DelegateName;
#define DECLARE_TS_MULTICAST_DELEGATE_TwoParams(DelegateName, Param1Type, Param2Type) \
	typedef TMulticastDelegate<void(Param1Type, Param2Type), FDefaultTSDelegateUserPolicy> DelegateName;
#define DECLARE_EVENT_TwoParams(OwningType, EventName, Param1Type, Param2Type) \
	class EventName : public TMulticastDelegate<void(Param1Type, Param2Type)> \
	{ \
		friend class OwningType; \
	};
#define DECLARE_DELEGATE_ThreeParams(DelegateName, Param1Type, Param2Type, Param3Type) typedef TDelegate<void(Param1Type, Param2Type, Param3Type)> DelegateName;
#define DECLARE_DELEGATE_RetVal_ThreeParams(ReturnValueType, DelegateName, Param1Type, Param2Type, Param3Type) \
	typedef TDelegate<ReturnValueType(Param1Type, Param2Type, Param3Type)> DelegateName;
#define DECLARE_MULTICAST_DELEGATE_ThreeParams(DelegateName, Param1Type, Param2Type, Param3Type) \
	typedef TMulticastDelegate<void(Param1Type, Param2Type, Param3Type)> DelegateName;
#define DECLARE_TS_MULTICAST_DELEGATE_ThreeParams(DelegateName, Param1Type, Param2Type, Param3Type) \
	typedef TMulticastDelegate<void(Param1Type, Param2Type, Param3Type), FDefaultTSDelegateUserPolicy> DelegateName;
#define DECLARE_EVENT_ThreeParams(OwningType, EventName, Param1Type, Param2Type, Param3Type) \
	class EventName : public TMulticastDelegate<void(Param1Type, Param2Type, Param3Type)> \
	{ \
		friend class OwningType; \
	};
#define DECLARE_DELEGATE_FourParams(DelegateName, Param1Type, Param2Type, Param3Type, Param4Type) \
	typedef TDelegate<void(Param1Type, Param2Type, Param3Type, Param4Type)> DelegateName;
#define DECLARE_DELEGATE_RetVal_FourParams(ReturnValueType, DelegateName, Param1Type, Param2Type, Param3Type, Param4Type) \
	typedef TDelegate<ReturnValueType(Param1Type, Param2Type, Param3Type, Param4Type)> DelegateName;
#define DECLARE_MULTICAST_DELEGATE_FourParams(DelegateName, Param1Type, Param2Type, Param3Type, Param4Type) \
	typedef TMulticastDelegate<void(Param1Type, Param2Type, Param3Type, Param4Type)> DelegateName;
#define DECLARE_TS_MULTICAST_DELEGATE_FourParams(DelegateName, Param1Type, Param2Type, Param3Type, Param4Type) \
	typedef TMulticastDelegate<void(Param1Type, Param2Type, Param3Type, Param4Type), FDefaultTSDelegateUserPolicy> DelegateName;
#define DECLARE_EVENT_FourParams(OwningType, EventName, Param1Type, Param2Type, Param3Type, Param4Type) \
	class EventName : public TMulticastDelegate<void(Param1Type, Param2Type, Param3Type, Param4Type)> \
	{ \
		friend class OwningType; \
	};
// Five parameters are available for events only. The other kinds end at four.
#define DECLARE_EVENT_FiveParams(OwningType, EventName, Param1Type, Param2Type, Param3Type, Param4Type, Param5Type) \
	class EventName : public TMulticastDelegate<void(Param1Type, Param2Type, Param3Type, Param4Type, Param5Type)> \
	{ \
		friend class OwningType; \
	};
