#pragma once
#include <curl/curl.h>

#include <QByteArray>
#include <QThreadPool>
#include <memory>

/// What mail and HTTP share of libcurl.
namespace curl {

template <auto release>
struct Release {
    template <class T>
    void operator()(T* resource) const {
        release(resource);
    }
};
using Transfer = std::unique_ptr<CURL, Release<curl_easy_cleanup>>;
using Address = std::unique_ptr<CURLU, Release<curl_url_cleanup>>;

class TextList {
public:
    void append(const QByteArray& text) { m_list.reset(curl_slist_append(m_list.release(), text.constData())); }
    curl_slist* get() const { return m_list.get(); }
    curl_slist* release() { return m_list.release(); }

private:
    std::unique_ptr<curl_slist, Release<curl_slist_free_all>> m_list;
};

/// A transfer with a connection of its own, which checks certificates by these
/// authorities (PEM), or by the system's when there are none. Null when libcurl cannot start.
Transfer newTransfer(const QByteArray& authorities);

/// Where transfers wait for their servers, which may take a minute: nothing else does then.
QThreadPool* threads();

}  // namespace curl
