#include <gtest/gtest.h>

#include "link/record_merge.h"
#include "models/job.h"
#include "models/settings.h"
#include "util/json.h"

using std::chrono::days;

namespace {

struct Case {
    const char* what;
    const char* collection;
    const char *before, *theirs, *main, *merged;  ///< empty: there is none
    bool theirsNewer = false;
};

const Case cases[] = {
    {"stock sold apart adds up", "items", "{'stock':10}", "{'stock':8}", "{'stock':9}", "{'stock':7}"},
    {"credit that is written on neither side", "customers", "{'name':'A','credit':25.0}", "{'name':'A'}",
     "{'name':'A','points':1.0}", "{'name':'A','points':1.0,'credit':-25.0}"},
    {"without a common version, an amount comes from the newer side", "items", "", "{'stock':8}", "{'stock':9}", "{'stock':8}",
     true},
    {"each side's own field", "jobs", "{'a':1,'b':1}", "{'a':2,'b':1}", "{'a':1,'b':3}", "{'a':2,'b':3}"},
    {"the same field: the newer", "jobs", "{'a':1}", "{'a':2}", "{'a':3}", "{'a':2}", true},
    {"the same field at the same time: the main computer", "jobs", "{'a':1}", "{'a':2}", "{'a':3}", "{'a':3}"},
    {"parts are out of stock and a job counts as cancelled as the status says", "jobs", "{'status':'intake'}",
     "{'status':'cancelled','stockReturned':true,'cancelledAt':'1'}", "{'status':'ready'}", "{'status':'ready'}"},

    {"what both wrote at the end", "jobs", "{'problem':'No sound'}", "{'problem':'No sound, wet'}",
     "{'problem':'No sound since May'}", "{'problem':'No sound since May, wet'}"},
    {"a word that one goes on writing", "jobs", "{'problem':'No so'}", "{'problem':'No so, wet'}", "{'problem':'No sound'}",
     "{'problem':'No sound, wet'}"},
    {"a word that one goes on writing while another writes around it", "jobs", "{'problem':'Strap, urg'}",
     "{'problem':'Strap, urgent (called)'}", "{'problem':'Strap in red, urg [ordered]'}",
     "{'problem':'Strap in red, urgent (called) [ordered]'}"},
    {"what both wrote into an empty text", "jobs", "{'findings':''}", "{'findings':'Wet'}", "{'findings':'Cracked'}",
     "{'findings':'Cracked, Wet'}"},
    {"a word that both wrote anew", "jobs", "{'problem':'It is wet.'}", "{'problem':'It is loud.'}", "{'problem':'It is hot.'}",
     "{'problem':'It is hot, loud.'}", true},
    {"what was joined before is joined again with one comma", "jobs", "{'problem':'Wet, old.'}", "{'problem':'Wet, old, hot.'}",
     "{'problem':'Wet. Loud.'}", "{'problem':'Wet. Loud, old, hot.'}", true},

    {"a check-in whose customer was anonymised, edited on a PC that never had it from there", "selfCheckIns", "",
     "{'name':'Cleo','phone':'1','dismissed':true}", "{'name':'Deleted customer','phone':'','email':'','jobId':'j'}",
     "{'name':'Deleted customer','phone':'','email':'','jobId':'j','dismissed':true}", true},
    {"a customer anonymised on one PC and edited on another", "customers", "{'name':'Cleo','phone':'1'}",
     "{'name':'Cleo','phone':'2','credit':5.0}", "{'name':'Deleted customer','phone':'','anonymised':true}",
     "{'name':'Deleted customer','phone':'','anonymised':true,'credit':5.0}", true},
    {"a job that two people made of one self check-in: the first", "selfCheckIns", "{'a':1}", "{'a':1,'jobId':'x'}",
     "{'a':1,'jobId':'y'}", "{'a':1,'jobId':'y'}", true},

    {"an invoice that comes back where it was credited", "jobs", "{'invoiceNumber':null,'invoiceDate':null}",
     "{'invoiceNumber':'INV-1','invoiceDate':'1'}",
     "{'invoiceNumber':null,'invoiceDate':null,'creditedInvoices':[{'number':'INV-1'}]}",
     "{'invoiceNumber':null,'invoiceDate':null,'creditedInvoices':[{'number':'INV-1'}]}"},

    {"a deletion", "jobs", "{'a':1}", "", "{'a':1}", ""},
    {"a deletion of what was edited", "jobs", "{'a':1}", "", "{'a':2}", "{'a':2}"},
    {"an edit of what was deleted", "jobs", "{'a':1}", "{'a':2}", "", "{'a':2}"},

    {"payments added and removed", "jobs", "{'payments':[{'id':'1'},{'id':'2'}]}", "{'payments':[{'id':'2'},{'id':'3'}]}",
     "{'payments':[{'id':'1'},{'id':'2'},{'id':'4'}]}", "{'payments':[{'id':'2'},{'id':'4'},{'id':'3'}]}"},
    {"a step that both ticked", "jobs", "{'steps':[{'label':'Clean','done':false}]}", "{'steps':[{'label':'Clean','done':true}]}",
     "{'steps':[{'label':'Clean','done':true}],'a':1}", "{'steps':[{'label':'Clean','done':true}],'a':1}"},
    {"the same part added by both is two parts", "jobs", "{'lineItems':[]}", "{'lineItems':[{'description':'Cable','qty':1}]}",
     "{'lineItems':[{'description':'Cable','qty':1}],'a':1}",
     "{'lineItems':[{'description':'Cable','qty':1},{'description':'Cable','qty':1}],'a':1}"},
    {"a line that both reworded", "jobs", "{'lineItems':[{'description':'Screen','unitPrice':90},{'description':'Case'}]}",
     "{'lineItems':[{'description':'Display','unitPrice':90},{'description':'Case'}]}",
     "{'lineItems':[{'description':'Glass','unitPrice':90},{'description':'Case'}]}",
     "{'lineItems':[{'description':'Display','unitPrice':90},{'description':'Case'}]}", true},
    {"a line that one rewords and the other makes dearer", "jobs", "{'lineItems':[{'description':'Screen','unitPrice':90}]}",
     "{'lineItems':[{'description':'Display','unitPrice':90}]}", "{'lineItems':[{'description':'Screen','unitPrice':120}]}",
     "{'lineItems':[{'description':'Display','unitPrice':120}]}"},
    {"a line that one replaces and the other makes dearer", "jobs", "{'lineItems':[{'description':'Screen','unitPrice':90}]}",
     "{'lineItems':[{'description':'Battery','unitPrice':30}]}", "{'lineItems':[{'description':'Screen','unitPrice':120}]}",
     "{'lineItems':[{'description':'Battery','unitPrice':30}]}", true},
    {"a line that one rewords and the other removes", "jobs", "{'lineItems':[{'description':'Screen','unitPrice':90}]}",
     "{'lineItems':[{'description':'Display','unitPrice':90}]}", "{'lineItems':[]}",
     "{'lineItems':[{'description':'Display','unitPrice':90}]}"},
    {"another part in the place of one", "jobs", "{'lineItems':[{'description':'A','itemId':'a'}]}",
     "{'lineItems':[{'description':'B','itemId':'b'}]}", "{'lineItems':[{'description':'A','itemId':'a','qty':2}]}",
     "{'lineItems':[{'description':'B','itemId':'b'}]}", true},
    {"notes that two people wrote in the same moment", "jobs", "{'notes':[]}", "{'notes':[{'at':'1','text':'A'}]}",
     "{'notes':[{'at':'1','text':'B'}],'a':1}", "{'notes':[{'at':'1','text':'B'},{'at':'1','text':'A'}],'a':1}"},
    {"a photo that got its caption while another was added", "jobs", "{'photos':[{'file':'a','caption':''}]}",
     "{'photos':[{'file':'a','caption':'Dent'}]}", "{'photos':[{'file':'a','caption':''},{'file':'b'}]}",
     "{'photos':[{'file':'a','caption':'Dent'},{'file':'b'}]}"},
    {"a check that one fails and the other describes", "jobs", "{'checks':[{'key':'m.glass','status':'notTested','detail':''}]}",
     "{'checks':[{'key':'m.glass','status':'fail','detail':''}]}",
     "{'checks':[{'key':'m.glass','status':'notTested','detail':'Left corner'}]}",
     "{'checks':[{'key':'m.glass','status':'fail','detail':'Left corner'}]}", true},
    {"a new order of the list", "jobs", "{'steps':[{'label':'A'},{'label':'B'}]}", "{'steps':[{'label':'B'},{'label':'A'}]}",
     "{'steps':[{'label':'A'},{'label':'B'}],'a':1}", "{'steps':[{'label':'B'},{'label':'A'}],'a':1}"},
    {"two deliveries of one order", "orders", "{'lines':[{'itemId':'1','received':0}],'purchaseIds':[]}",
     "{'lines':[{'itemId':'1','received':2}],'purchaseIds':['x']}", "{'lines':[{'itemId':'1','received':3}],'purchaseIds':['y']}",
     "{'lines':[{'itemId':'1','received':5}],'purchaseIds':['y','x']}"},
    {"two people's entries in the settings", "settings", "{'staff':{'Kim':{'pinHash':'a'},'Bo':{'seenVersion':'1'}}}",
     "{'staff':{'Kim':{'pinHash':'a'},'Bo':{'seenVersion':'2'}}}", "{'staff':{'Kim':{'pinHash':'b'},'Bo':{'seenVersion':'1'}}}",
     "{'staff':{'Kim':{'pinHash':'b'},'Bo':{'seenVersion':'2'}}}", true},
};

QByteArray record(const char* text) { return *text ? QByteArray(text).replace('\'', '"') : QByteArray(); }

TEST(RecordMerge, JoinsWhatWasChangedApart) {
    const DateTime earlier = DateTime::utc(2026), later = earlier + days(1);
    for (const Case& c : cases) {
        const QByteArray merged = mergeRecord(c.collection, record(c.before), {record(c.theirs), c.theirsNewer ? later : earlier},
                                              {record(c.main), earlier});
        EXPECT_EQ(merged.isNull(), !*c.merged) << c.what;
        if (!merged.isNull())
            EXPECT_EQ(parseJson(std::string_view(merged)), parseJson(std::string_view(record(c.merged))))
                << c.what << ": " << merged.toStdString();
    }
}

/// Two people, two PCs: one sends the quote while the other adds a part.
TEST(RecordMerge, AQuoteSaysWhatItSaidWhereItWasSent) {
    const QByteArray before = R"({"lineItems":[{"description":"Screen","qty":1.0,"unitPrice":499.0}]})";
    const QByteArray quoted = R"({"lineItems":[{"description":"Screen","qty":1.0,"unitPrice":499.0}],)"
                              R"("quoteSentAt":"2026-03-06T11:00:00.000"})";
    const QByteArray dearer = R"({"lineItems":[{"description":"Screen","qty":1.0,"unitPrice":499.0},)"
                              R"({"description":"Battery","qty":1.0,"unitPrice":149.0}]})";
    const DateTime at = DateTime::local(2026, 3, 6, 12);
    for (const auto& [theirs, main] : {std::pair(quoted, dearer), std::pair(dearer, quoted)}) {
        const QByteArray merged = mergeRecord("jobs", before, {theirs, at}, {main, at});
        const Job job = Job::fromJson(parseJson(std::string_view(merged)).as_object());
        EXPECT_EQ(job.total({}), 648);
        EXPECT_EQ(job.quotedTotal({}), 499);
        EXPECT_EQ(mergeRecord("jobs", before, {theirs, at}, {main, at}), merged) << "on every PC";
    }
}

}  // namespace
